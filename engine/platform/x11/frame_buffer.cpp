#include "platform/x11/frame_buffer.h"

#include <sys/ipc.h>
#include <sys/shm.h>
#include <sys/socket.h>

namespace x11 {
namespace {

bool is_on_this_machine(Display* server) {
    sockaddr_storage address{};
    socklen_t size = sizeof address;
    return !getpeername(ConnectionNumber(server), reinterpret_cast<sockaddr*>(&address), &size) &&
           address.ss_family == AF_UNIX;
}

}  // namespace

frame_buffer::frame_buffer(connection& server, const window& w, gool::size size)
    : server_(server), window_(w.id()), size_(size) {
    if (size.width <= 0 || size.height <= 0) return;
    const pixel_format& format = w.format();
    if (!share(format)) {
        image_ = x().XCreateImage(server.display, format.visual, unsigned(format.depth), ZPixmap, 0, nullptr,
                                  unsigned(size.width), unsigned(size.height), 32, 0);
        if (!image_) return;
        own_.reset(new (std::nothrow) char[size_t(image_->bytes_per_line) * size_t(size.height)]());
        if (!own_) return;
        pixels_ = image_->data = own_.get();
        image_->byte_order = LSBFirst;  // that of the server may be another one
    }
    colors_ = screen_colors::of(*image_);
    if (colors_) {
        drawn_.resize(size_t(size.width) * size_t(size.height));
        pixels_ = drawn_.data();
    }
    context_ = x().XCreateGC(server.display, window_, 0, nullptr);
}

// False for a server on another machine, which has to be sent the pixels, and isn't asked over its slow line.
bool frame_buffer::share(const pixel_format& format) {
    if (!is_on_this_machine(server_.display) || !x().XShmQueryExtension(server_.display)) return false;
    image_ = x().XShmCreateImage(server_.display, format.visual, unsigned(format.depth), ZPixmap, nullptr, &shared_,
                                 unsigned(size_.width), unsigned(size_.height));
    if (!image_) return false;
    shared_.shmid = shmget(IPC_PRIVATE, size_t(image_->bytes_per_line) * size_t(size_.height), IPC_CREAT | 0600);
    void* memory = shared_.shmid < 0 ? nullptr : shmat(shared_.shmid, nullptr, 0);
    if (memory && memory != reinterpret_cast<void*>(-1)) {
        image_->data = shared_.shmaddr = static_cast<char*>(memory);
        x().XShmAttach(server_.display, &shared_);
        x().XSync(server_.display, false);
        server_.touch();
        shmid_ds now{};
        shmctl(shared_.shmid, IPC_STAT, &now);
        is_shared_ = now.shm_nattch > 1;
    }
    // It goes as soon as nobody has it any more, also when this process is killed.
    if (shared_.shmid >= 0) shmctl(shared_.shmid, IPC_RMID, nullptr);
    if (is_shared_) {
        pixels_ = image_->data;
        return true;
    }
    if (image_->data) shmdt(image_->data);
    image_->data = nullptr;
    image_->f.destroy_image(std::exchange(image_, nullptr));
    return false;
}

frame_buffer::~frame_buffer() {
    if (is_shared_) {
        x().XShmDetach(server_.display, &shared_);
        x().XSync(server_.display, false);
        server_.touch();
        shmdt(image_->data);
    }
    if (image_) {
        image_->data = nullptr;  // isn't the image's own
        image_->f.destroy_image(image_);
    }
    if (context_) x().XFreeGC(server_.display, context_);
}

// Each part by itself: to send what lies between them takes long where the server is on another machine.
void frame_buffer::put(const gool::damage& changed) {
    if (!pixels_) return;
    for (const gool::rect& part : changed) put(part);
    if (is_shared_) x().XSync(server_.display, false);  // until it has read them
    server_.touch();
}

void frame_buffer::put(gool::rect area) {
    area = area.intersect(gool::rect::at({}, size_));
    if (area.is_empty()) return;
    if (colors_) colors_->copy(drawn_.data(), size_.width, area, *image_);
    const auto width = unsigned(area.width()), height = unsigned(area.height());
    if (is_shared_)
        x().XShmPutImage(server_.display, window_, context_, image_, area.left, area.top, area.left, area.top, width,
                         height, false);
    else
        x().XPutImage(server_.display, window_, context_, image_, area.left, area.top, area.left, area.top, width,
                      height);
}

}  // namespace x11

/*
 * Runs a real server on a loopback port that the system picks, with or without TLS. One thread
 * accepts connections and starts another for each, which collects bytes until a request is
 * complete, records it, and writes what the test's function answers. That function thus runs on
 * the connection's thread, at times on several at once. Sockets are closed only by the destructor,
 * after the threads have ended, so no descriptor is reused while one may still use it.
 */
#include "tests/net/test_server.h"

#include "foundation/base64.h"
#include "foundation/digests.h"

#include <arpa/inet.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>
#include <unistd.h>
#include <csignal>

namespace tests {

// The handshake proves that the server has read the key: the key and the fixed text of the
// WebSocket standard are hashed with SHA-1 and sent back as base64. A key is 16 bytes, so 24
// characters in base64; 19 is the length of the header's name with its colon and space. The
// request must contain that header in this spelling.
std::string accept_websocket(const std::string& request) {
    const size_t at = request.find("Sec-WebSocket-Key: ") + 19;
    const std::string key = request.substr(at, 24) + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
    const tool::string accepted =
        tool::base64_encode(tool::sha1({reinterpret_cast<const tool::byte*>(key.data()), key.size()}));
    return "HTTP/1.1 101 Switching Protocols\r\nupgrade: websocket\r\nsec-websocket-accept: " +
           std::string(accepted.view()) + "\r\n\r\n";
}

certificate::certificate(bool is_expired) {
    constexpr long day = 24 * 60 * 60;
    EVP_PKEY* pair = EVP_EC_gen("P-256");
    X509* c = X509_new();
    // Versions count from zero, so 2 means version 3, the one that allows extensions such as the
    // name below.
    X509_set_version(c, 2);
    ASN1_INTEGER_set(X509_get_serialNumber(c), 1);
    // Starts two days back, so that an expired certificate still has a proper span, from two days
    // ago until yesterday.
    X509_gmtime_adj(X509_getm_notBefore(c), -2 * day);
    X509_gmtime_adj(X509_getm_notAfter(c), is_expired ? -day : day);
    X509_set_pubkey(c, pair);
    X509_NAME* name = X509_get_subject_name(c);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("localhost"), -1, -1,
                               0);
    // Issuer and subject are the same name, and the certificate is signed with its own key. The
    // signature covers all fields, so it has to come after the last of them.
    X509_set_issuer_name(c, name);
    X509_EXTENSION* names = X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, "DNS:localhost");
    X509_add_ext(c, names, -1);
    X509_sign(c, pair, EVP_sha256());

    auto written = [](auto write) {
        BIO* memory = BIO_new(BIO_s_mem());
        write(memory);
        char* data = nullptr;
        const long size = BIO_get_mem_data(memory, &data);
        // The bytes belong to the BIO, so they are copied before it is freed.
        std::string text(data, size_t(size));
        BIO_free(memory);
        return text;
    };
    text = written([&](BIO* out) { PEM_write_bio_X509(out, c); });
    key = written([&](BIO* out) { PEM_write_bio_PrivateKey(out, pair, nullptr, nullptr, 0, nullptr, nullptr); });
    X509_EXTENSION_free(names);
    X509_free(c);
    EVP_PKEY_free(pair);
}

struct server::tls {
    explicit tls(const certificate& shown) : context(SSL_CTX_new(TLS_server_method())) {
        BIO* text = BIO_new_mem_buf(shown.text.data(), int(shown.text.size()));
        BIO* key = BIO_new_mem_buf(shown.key.data(), int(shown.key.size()));
        X509* c = PEM_read_bio_X509(text, nullptr, nullptr, nullptr);
        EVP_PKEY* pair = PEM_read_bio_PrivateKey(key, nullptr, nullptr, nullptr);
        SSL_CTX_use_certificate(context, c);
        SSL_CTX_use_PrivateKey(context, pair);
        // The context holds references of its own, so these can be released.
        X509_free(c);
        EVP_PKEY_free(pair);
        BIO_free(text);
        BIO_free(key);
    }
    ~tls() { SSL_CTX_free(context); }
    SSL_CTX* const context;
};

class server::stream {
public:
    stream(int socket, const tls* t) : socket_(socket), ssl_(t ? SSL_new(t->context) : nullptr) {
        if (!ssl_) return;
        SSL_set_fd(ssl_, socket);
        // Waits for the client's handshake; as this runs on the connection's thread, others can
        // connect meanwhile.
        SSL_accept(ssl_);
    }
    ~stream() {
        if (ssl_) SSL_shutdown(ssl_), SSL_free(ssl_);
        // Tells the client that no more will come, but leaves the descriptor open for the server's
        // destructor.
        shutdown(socket_, SHUT_WR);
    }
    bool read(std::string& into) {
        char data[4096];
        const long size = ssl_ ? SSL_read(ssl_, data, sizeof data) : recv(socket_, data, sizeof data, 0);
        if (size > 0) into.append(data, size_t(size));
        return size > 0;
    }
    void write(const std::string& text) {
        if (text.empty()) return;
        if (ssl_)
            SSL_write(ssl_, text.data(), int(text.size()));
        else
            send(socket_, text.data(), text.size(), MSG_NOSIGNAL);
    }

private:
    const int socket_;
    SSL* const ssl_;
};

server::server(answering answer, const certificate* shown)
    : answer_(std::move(answer)), tls_(shown ? new tls(*shown) : nullptr), listener_(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    bind(listener_, reinterpret_cast<sockaddr*>(&address), size);
    getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
    port = ntohs(address.sin_port);
    listen(listener_, 50);
    // SSL_write can't be given MSG_NOSIGNAL, so without this a client that has gone would end the
    // test process.
    signal(SIGPIPE, SIG_IGN);
    acceptor_ = std::thread([this] { accept_clients(); });
}

// The order matters. Shutting the listener down ends accept, and once the acceptor is joined
// nobody adds clients or threads, so both lists can be read without the lock. Shutting down the
// clients then wakes the threads that wait in a read.
server::~server() {
    shutdown(listener_, SHUT_RDWR);
    acceptor_.join();
    for (int client : clients_) shutdown(client, SHUT_RDWR);
    for (std::thread& thread : threads_) thread.join();
    for (int client : clients_) close(client);
    close(listener_);
}

std::string server::address(const std::string& path) const {
    return (tls_ ? "https" : "http") + ("://localhost:" + std::to_string(port)) + path;
}

std::vector<std::string> server::requests() const {
    std::lock_guard guard(lock_);
    return requests_;
}

void server::accept_clients() {
    for (int client; (client = accept(listener_, nullptr, nullptr)) >= 0;) {
        ++connections_;
        clients_.push_back(client);
        threads_.emplace_back([this, client] { serve(client); });
    }
}

void server::serve(int client) {
    stream peer(client, tls_.get());
    std::string received;
    while (peer.read(received)) {
        const size_t head = received.find("\r\n\r\n");
        if (head == received.npos) continue;
        const size_t at = received.find("Content-Length: ");
        // The length counts only if it stands in the head, not in a body. With the blank line at
        // 40 and a length of 5, the request is 40 + 4 + 5 = 49 bytes long.
        const size_t length = head + 4 + (at < head ? std::stoul(received.substr(at + 16, 20)) : 0);
        if (received.size() < length) continue;
        const std::string request = received.substr(0, length);
        received.erase(0, length);
        {
            std::lock_guard guard(lock_);
            requests_.push_back(request);
        }
        const std::string answer = answer_(request);
        peer.write(answer);
        if (answer.empty() || answer.find("Connection: close") != answer.npos) break;
    }
    std::lock_guard guard(lock_);
    // WebSocket frames have no blank line as a rule, so they gather here and are recorded as one
    // last entry when the client goes.
    if (!received.empty()) requests_.push_back(received);
}

}  // namespace tests

// Programs of scripts alone use the system: each file here prints the text beside it.
#include "foundation/debug_output.h"
#include "foundation/text_convert.h"
#include "platform/engine_options.h"
#include "script/program.h"
#include "source_folder.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

namespace {

class program final : html::debug_output {
public:
    explicit program(unsigned features) {
        platform::options().script_features = features;
        html::set_process_debug_output(this);
    }
    ~program() override {
        html::set_process_debug_output(nullptr);
        platform::options().script_features = 0;
    }
    std::string run(const std::string& address) {
        qjs::run_program(address);
        return std::exchange(said_, {});
    }

private:
    void message(html::debug_subsystem, html::debug_severity, const tool::ustring& text) override {
        said_ += tool::utf8::from_wchars(text).view();
    }
    std::string said_;
};

class SystemModule : public testing::TestWithParam<const char*> {};

TEST_P(SystemModule, DoesWhatProgramsWant) {
    const std::string path = std::string(SOURCE_FOLDER "/tests/script/system/") + GetParam();
    std::stringstream expected;
    expected << std::ifstream(path + ".txt").rdbuf();
    EXPECT_EQ(program(~0u).run("file://" + path + ".js"), expected.str());
}

INSTANTIATE_TEST_SUITE_P(, SystemModule, testing::Values("files", "programs", "sockets"));

TEST(SystemModuleFeatures, AreThereWhenTheHostAllowsThem) {
    const std::string names = "data:text/javascript,import * as s from '@sys'; console.log(Object.keys(s).join())";
    EXPECT_EQ(program(0).run(names), "Error\n");
    EXPECT_EQ(program(2).run(names), "Error,Pipe,TCP,TTY,UDP,dns\n");
}

}  // namespace

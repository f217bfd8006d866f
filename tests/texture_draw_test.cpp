#include "tests/texture.h"

TEST_F(TextureTest, DrawsEveryLayout) {
    const struct {
        const char *call, *expression, *color;
    } cases[] = {
        {"new(nil,1,2,1,4,0,'\\1\\2\\3\\4\\5\\6\\7\\8')", "texture(s,vec2(.75,.5))", "05060708"},
        {"new(nil,1,3,2,3,0,'abcdefghiABCDEFGHI')", "texture(s,vec2(.5,.75))", "444546ff"}, // rows of 9 bytes
        {"new(nil,1,1,1,2,0,'\\80\\90')", "texture(s,vec2(.5))", "5050505a"},
        {"new(nil,1,1,1,1,0,'\\80')", "texture(s,vec2(.5))", "505050ff"},
        {"new(nil,1,1,1,1,1,'\\80')", "texture(s,vec2(.5))", "00000050"}, // as alpha
    };
    for (auto [call, expression, color] : cases) {
        run(std::string("tex=") + call + " tex:Update(true)");
        EXPECT_EQ(look(global("tex"), expression), color) << call;
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR)) << call;
    }
}

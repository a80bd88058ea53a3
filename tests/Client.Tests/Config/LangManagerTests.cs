/*
 * Tests how LangManager loads the texts of the current language and finds them by message code.
 * GlobalConstant.LANG_ID selects the folder of the file, so each test sets it and adds a file
 * before it calls DoLoad or ReLoad.
 */
namespace Kestrun.Tests.Config;

public sealed class LangManagerTests : ConfigTest
{
    private const string ENGLISH_FILE = "Config/Msg/en/main.txt";

    /// <summary>
    /// Field initializers run before the body of the constructor, so this still gets the old
    /// language. Dispose puts it back, because the setting is static and other tests use it too.
    /// </summary>
    private readonly string mPreviousLanguage = GlobalConstant.LANG_ID;
    private readonly LangManager mManager = LangManager.Instance;

    public LangManagerTests() => GlobalConstant.LANG_ID = "en";

    public override void Dispose()
    {
        GlobalConstant.LANG_ID = mPreviousLanguage;
        base.Dispose();
    }

    [Fact]
    public void A_message_code_returns_the_text_of_the_current_language()
    {
        AddFile(ENGLISH_FILE, """{ "--": "a comment", "12": "first", "29": "{0} of {1}" }""");

        mManager.DoLoad();

        Assert.Equal("first", mManager.GetText(12));
        Assert.Equal("1 of 2.5", mManager.GetTextFormat(29, 1, 2.5));
        Assert.Equal("unknown message code: #9999", mManager.GetTextFormat(9999, 1));
    }

    [Fact]
    public void The_first_of_two_texts_with_the_same_code_is_used_and_code_0_never_has_a_text()
    {
        // Codes are compared as numbers, so "0012" and "12" are both 12 and the earlier entry
        // wins.
        AddFile(ENGLISH_FILE, """{ "0": "nothing", "0012": "first", "12": "second" }""");

        mManager.DoLoad();

        Assert.Equal("first", mManager.GetText(12));
        Assert.Equal("unknown message code: #0", mManager.GetText(0));
    }

    [Fact]
    public void Only_code_1_means_success()
    {
        Assert.True(mManager.IsSucc(1));
        Assert.False(mManager.IsSucc(0));
    }

    [Fact]
    public void A_game_with_one_language_needs_no_folder_for_it()
    {
        GlobalConstant.LANG_ID = "";
        AddFile("Config/Msg/main.txt", """{ "12": "first" }""");

        mManager.DoLoad();

        Assert.Equal("first", mManager.GetText(12));
    }

    [Fact]
    public void If_the_new_language_has_no_file_the_old_texts_are_removed()
    {
        AddFile(ENGLISH_FILE, """{ "12": "first" }""");
        mManager.DoLoad();

        GlobalConstant.LANG_ID = "cn";
        mManager.ReLoad();

        // The code is reported as unknown, so no English text is left over in the new language.
        Assert.Equal("unknown message code: #12", mManager.GetText(12));
    }

    [Theory]
    [InlineData("""{ "12": "first", "twelve": "x" }""")]
    [InlineData("""{ "12": "first", "-13": "x" }""")]
    [InlineData("""{ "12": "first", "13": 5 }""")]
    public void A_wrong_entry_is_an_error_but_the_texts_before_it_stay(string json)
    {
        AddFile(ENGLISH_FILE, json);

        // Entries are stored while they are read. Code 12 comes before the wrong entry in each
        // case, so it is already in place when the exception is thrown.
        Assert.Throws<FormatException>(mManager.DoLoad);

        Assert.Equal("first", mManager.GetText(12));
    }
}

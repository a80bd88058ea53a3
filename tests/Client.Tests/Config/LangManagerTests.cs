namespace Kestrun.Tests.Config;

public sealed class LangManagerTests : ConfigTest
{
    private const string FILE = "Config/Msg/en/main.txt";

    private readonly string mLanguage = GlobalConstant.LANG_ID;

    public LangManagerTests() => GlobalConstant.LANG_ID = "en";

    public override void Dispose()
    {
        GlobalConstant.LANG_ID = mLanguage;
        base.Dispose();
    }

    [Fact]
    public void Codes_become_the_texts_of_the_language()
    {
        Put(FILE, """{ "--": "a comment", "0": "nothing", "0012": "first", "12": "second", "29": "{0} of {1}" }""");
        var texts = LangManager.Instance;

        texts.DoLoad();

        Assert.Equal("first", texts.GetText(12));
        Assert.Equal("1 of 2.5", texts.GetTextFormat(29, 1, 2.5));
        Assert.Equal("unknown message code: #0", texts.GetText(0));
        Assert.Equal("unknown message code: #9999", texts.GetTextFormat(9999, 1));
        Assert.True(texts.IsSucc(1));
        Assert.False(texts.IsSucc(0));
    }

    [Fact]
    public void A_game_of_one_language_needs_no_folder_for_it()
    {
        GlobalConstant.LANG_ID = "";
        Put("Config/Msg/main.txt", """{ "12": "first" }""");
        var texts = LangManager.Instance;
        texts.DoLoad();
        Assert.Equal("first", texts.GetText(12));
    }

    [Fact]
    public void A_missing_file_leaves_no_texts_behind()
    {
        Put(FILE, """{ "12": "first" }""");
        var texts = LangManager.Instance;
        texts.DoLoad();

        GlobalConstant.LANG_ID = "cn";
        texts.ReLoad();

        Assert.Equal("unknown message code: #12", texts.GetText(12));
    }

    [Theory]
    [InlineData("""{ "12": "first", "twelve": "x" }""")]
    [InlineData("""{ "12": "first", "-13": "x" }""")]
    [InlineData("""{ "12": "first", "13": 5 }""")]
    public void A_slip_in_the_file_is_an_error_and_earlier_texts_stay(string json)
    {
        Put(FILE, json);
        var texts = LangManager.Instance;

        Assert.Throws<FormatException>(texts.DoLoad);
        Assert.Equal("first", texts.GetText(12));
    }
}

using System.Text;
using Engine;
using Kestrun.Game;
using Kestrun.Packer;
using Newtonsoft.Json.Linq;
using ContextType = Kestrun.GlobalContext.ContextType;

namespace Kestrun.Tests.Assets;

/// <summary>
/// Whole starts, up to the login's scripts, after versions that came out wrong. The packer may refuse some of them by now, but
/// games have got them elsewhere.
/// </summary>
public sealed class WrongUpdateTests : WorldTest
{
    private const string CONFIG = "Assets/Resources/Config/config.txt";
    private const string TEXTS = "Assets/Resources/Config/Msg/en/main.txt";
    private const string TABLE = "Assets/Resources/Config/stream/functionablist.bytes";
    private const string MAIN = "Main.lua";

    private static readonly (string What, Dictionary<string, byte[]> Bundles, Action<JObject>? Change)[] mSlips =
    [
        ("texts saved as UTF-16", With(TEXTS, Encoding.Unicode.GetBytes("\uFEFF{ \"21\": \"Loading\" }")), null),
        ("a text that is a number", With(TEXTS, """{ "21": 5 }"""), null),
        ("a text without a code", With(TEXTS, """{ "loading": "Loading" }"""), null),
        ("no texts", With(TEXTS, ""), null),
        ("parameters saved as UTF-16", With(CONFIG, Encoding.Unicode.GetBytes("\uFEFF{ \"langId\": \"en\" }")), null),
        ("parameters with a missing brace", With(CONFIG, """{ "langId": "en" """), null),
        ("no parameters", With(CONFIG, ""), null),
        ("a language that there isn't", With(CONFIG, """{ "langId": "xx" }"""), null),
        ("a place that is no number", With(CONFIG, """{ "langId": "en", "newBiewMapId": "nowhere" }"""), null),
        ("a switch that is a list", With(CONFIG, """{ "langId": "en", "isCleanLuaCache": [1] }"""), null),
        ("a limit that is no number", With(CONFIG, """{ "langId": "en", "maxABLoadingCount": "many" }"""), null),
        ("a step's own parameter", With(CONFIG, """{ "langId": "en", "skipUpdate": "yes" }"""), null),
        ("a content server where nobody is", With(CONFIG, """{ "langId": "en", "cdn": "http://127.0.0.1:1/" }"""), null),
        ("a content server that is no address", With(CONFIG, """{ "langId": "en", "cdn": "soon" }"""), null),
        ("a table that is none", With(TABLE, "no table"), null),
        ("a bundle that is none", new() { ["resources_config_stream.assets"] = [1, 2, 3] }, null),
        ("a list of bundles that is none", new() { ["Resources"] = [1, 2, 3] }, null),
        ("a list of bundles that lacks one's needs", Needing("null"), null),
        ("a bundle that needs itself", Needing($"[\"{ResMgr.GetABCacheKeyByAssetPath("Config/config.txt")}\"]"), null),
        ("a bundle that needs one that there isn't", Needing("[\"resources_none.assets\"]"), null),
        ("scripts that break off", With(MAIN, "error('no')"), null),
        ("scripts that can't be read", With(MAIN, "end"), null),
        ("no first script", With("Other.lua", ""), null),
        ("scripts that always begin anew", With(MAIN, "function Kestrun.KxLuaCore.onEvent() Kestrun.KxLuaHelper.Relogin() end"), null),
        ("wrong texts, while something may come later", With(TEXTS, """{ "21": 5 }"""), list => ((JArray)list["resources"]!).Add(
            new JObject { ["name"] = "resources_late.assets", ["md5"] = new string('0', 32), ["size"] = 1, ["grade"] = 1 })),
        ("everything confidential", [], list => list["conf"] = new JArray(list["resources"]!.Select(file => file["name"]))),
        ("no first bundles", [], list => list["init_preload_list"] = new JArray("resources_none.assets")),
        ("first bundles without a name", [], list => list["init_preload_list"] = new JArray(JValue.CreateNull(), 5)),
        ("bundles for the login without a name", [], list => list["login_preload_list"] = new JArray(JValue.CreateNull())),
        ("no scripts", [], list => list["lua"] = new JArray()),
        ("no bundles", [], list => list["resources"] = new JArray()),
        ("a file without a checksum", [], list => list["resources"]![0]!["md5"] = JValue.CreateNull()),
        ("a size that is none", [], list => list["resources"]![0]!["size"] = "large"),
        ("a file that is there twice", [], list => ((JArray)list["resources"]!).Add(list["resources"]![0]!)),
        ("a version file of something else", [], list => list["resources"] = "none"),
    ];

    // Made before the engine starts, for that asks for its folders.
    private readonly SampleGame mGame = new();
    private int mVersion = 1;
    /// <summary>For so many frames the login has stood, and its scripts had nothing to complain of.</summary>
    private int mRest;

    protected override HostOptions Options => new() { PackagePath = mGame.Package, DataPath = mGame.Data };

    [Fact]
    public void After_any_wrong_version_the_next_one_comes_and_meanwhile_one_can_play_alone()
    {
        // What each of them breaks, and the windows that this game lacks.
        ExpectErrors();
        foreach (var (what, bundles, change) in mSlips)
        {
            mGame.ForgeVersion(++mVersion, bundles, change);
            Start(isAlone: false);
            Until(() => IsThere() || IsGivenUp() || GlobalContext.progressInfo.error is not null, $"the login or a word about {what}");
            QuitAndReturn();
            Start(isAlone: true);
            Until(IsThere, $"the login of who plays alone after {what}");
            QuitAndReturn();
            PublishGood();
            Start(isAlone: false);
            Until(IsThere, $"the login after {what}");
            Assert.Equal((what, mVersion), (what, News));
            QuitAndReturn();
        }
    }

    /// <summary>That was a power cut, rather than the version.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void After_one_start_that_was_killed_all_is_as_it_was(bool isAlone)
    {
        ExpectErrors();
        Update();
        for (int i = 0; i < 3; i++)
        {
            File.WriteAllText(Mark, $"{mVersion} 1");
            Start(isAlone);
            Until(() => IsThere() || IsGivenUp(), "the login");
            Assert.Equal((mVersion, false), (News, IsGivenUp()));
            GlobalContext.verMgr.EndStart(isInPlace: true);
            Assert.False(File.Exists(Mark));
            QuitAndReturn();
        }
    }

    /// <summary>As they hang, or crash.</summary>
    [Fact]
    public void After_two_starts_that_were_killed_one_plays_alone_with_the_package_and_is_asked_before_that_version_comes_again()
    {
        ExpectErrors();
        Update();
        File.WriteAllText(Mark, $"{mVersion} 2");
        for (int i = 0; i < 2; i++)
        {
            Start(isAlone: true);
            Until(IsThere, "the login of who plays alone");
            Assert.Equal(0, News);
            QuitAndReturn();
        }
        Start(isAlone: false);
        Until(IsGivenUp, "the question");
        // Here nobody can be asked, which counts as a yes after a while.
        Until(IsThere, "the login");
        Assert.Equal(mVersion, News);
        GlobalContext.verMgr.EndStart(isInPlace: true);
        Assert.False(File.Exists(Mark));
    }

    [Fact]
    public void An_update_that_leads_to_where_only_the_lists_are_keeps_nobody_from_the_next_one()
    {
        ExpectErrors();
        mGame.ForgeVersion(++mVersion, With(CONFIG, $$"""{ "langId": "en", "cdn": "{{mGame.Server.Address}}lists/" }"""));
        Start(isAlone: false);
        Until(IsThere, "the update");
        QuitAndReturn();
        PublishGood();
        string list = $"Resources/{mVersion}/Windows/version.7z", web = Path.Combine(mGame.Output, Publisher.WEB);
        Files.Replace(Path.Combine(web, "lists", list), File.ReadAllBytes(Path.Combine(web, list)));
        Start(isAlone: false);
        Until(IsThere, "the login");
        Assert.Equal(mVersion, News);
    }

    [Fact]
    public void Who_closes_the_game_while_it_loads_has_what_he_had_and_fetches_nothing_again()
    {
        ExpectErrors();
        Update();
        int asked = CountFetched();
        for (int frames = 1; frames < 40; frames += 3)
        {
            Start(isAlone: false);
            Step(frames);
            QuitAndReturn();
            Start(isAlone: true);
            Until(IsThere, "the login of who plays alone");
            Assert.Equal(mVersion, News);
            QuitAndReturn();
        }
        Start(isAlone: false);
        Until(IsThere, "the login");
        Assert.Equal(mVersion, News);
        Assert.Equal(asked, CountFetched());
    }

    [Fact]
    public void Another_game_that_is_just_starting_is_not_taken_for_one_that_has_died()
    {
        ExpectErrors();
        Update();
        File.WriteAllText(Mark, $"{mVersion} 2");
        using var other = new HeldFile(Mark);
        Start(isAlone: true);
        Until(IsThere, "the login");
        Assert.Equal(mVersion, News);
    }

    private string Mark => Path.Combine(mGame.Writable, "starting.txt");

    private static int News => ConfigHelper.GetParamConfig()!.GetInt("news", 0);

    public override void Dispose()
    {
        base.Dispose();
        mGame.Dispose();
    }

    private int CountFetched() => mGame.Server.Asked.Count(path => path.EndsWith(".assets", StringComparison.Ordinal));

    /// <summary>Yesterday all was well.</summary>
    private void Update()
    {
        PublishGood();
        Start(isAlone: false);
        Until(IsThere, "the update");
        QuitAndReturn();
    }

    private void PublishGood() =>
        mGame.ForgeVersion(++mVersion, With(CONFIG, $$"""{ "langId": "en", "news": {{mVersion}} }"""));

    private void Start(bool isAlone)
    {
        Scenes.Define(GlobalConstant.SCENE_LOADING, () => new SceneObject("loading").AddComponent<LoadingScript>());
        Scenes.Define(GlobalConstant.SCENE_LOGIN, () => new SceneObject("login").AddComponent<LoginScript>());
        GlobalConstant.IS_NETWORK = !isAlone;
        GlobalContext.isTestUpdate = !isAlone;
        Scenes.Load(GlobalConstant.SCENE_LOADING);
    }

    private bool IsThere()
    {
        bool isOpen = SceneObject.Find(SampleGame.WINDOW) != null && SceneObject.Find("FirstWindow") == null;
        mRest = isOpen ? mRest + 1 : 0;
        return mRest > 3;
    }

    private static bool IsGivenUp() => GlobalContext.currContextType != ContextType.None && GlobalContext.verMgr.HasOnlyFailedVersion;

    private static Dictionary<string, byte[]> With(string asset, string text) => With(asset, Encoding.UTF8.GetBytes(text));

    /// <summary>A bundle with one asset.</summary>
    private static Dictionary<string, byte[]> With(string asset, byte[] content) => Pack(asset.EndsWith(".lua", StringComparison.Ordinal)
        ? ResMgr.LUA_AB_NAME
        : ResMgr.GetABCacheKeyByAssetPath(asset.Replace(Bundle.RESOURCES_ROOT, "")), asset, nameof(TextAsset), content);

    /// <summary>A list of bundles that says what the one with the parameters needs.</summary>
    private static Dictionary<string, byte[]> Needing(string bundles) => Pack(
        ResMgr.AB_MANIFEST_NAME, Manifest.ASSET_NAME, nameof(Manifest),
        Encoding.UTF8.GetBytes($$"""{ "{{ResMgr.GetABCacheKeyByAssetPath("Config/config.txt")}}": {{bundles}} }"""));

    private static Dictionary<string, byte[]> Pack(string bundle, string asset, string kind, byte[] content)
    {
        using var file = new MemoryStream();
        BundleWriter.Write(file, new BundleInfo { Name = bundle, Assets = { [asset] = [kind] } }, [(asset, content)]);
        return new() { [bundle] = file.ToArray() };
    }
}

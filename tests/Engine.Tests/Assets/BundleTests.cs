using System.IO.Compression;
using System.Runtime.CompilerServices;
using Xunit;

namespace Engine.Tests.Assets;

public sealed class BundleTests : BundleTest
{
    [Fact]
    public void Assets_are_read_by_full_name_with_case_ignored_and_once()
    {
        Bundle bundle = Open("resources_config.assets", ("Config/Item.lua.txt", "items"), ("Config/raw.bytes", "\0"));
        var text = (TextAsset)bundle.Read("assets/resources/config/item.lua.TXT")!;
        Assert.Equal(("Item.lua", "items"), (text.Name, text.Text));
        Assert.Same(text, bundle.Read("Assets/Resources/Config/Item.lua.txt", typeof(TextAsset)));
        Assert.Equal(("resources_config.assets", false, 2), (bundle.Name, bundle.IsScene, bundle.AssetNames.Count));
        Assert.Equal(2, bundle.ReadAll<TextAsset>().Length);
        Assert.Empty(bundle.ReadAll<Template>());
        Assert.Null(bundle.Read(FullName("Config/Item.lua.txt"), typeof(Template)));
        Assert.Null(bundle.Read(FullName("missing.txt")));
        Assert.Same(text, Assert.Single(bundle.ReadWithSubAssets(FullName("Config/Item.lua.txt"), typeof(TextAsset))));
    }

    [Fact]
    public void An_open_file_opened_again_is_the_same_bundle_also_while_it_is_opening()
    {
        string file = Write("a", ("a.txt", "a"));
        BundleRequest first = Bundle.OpenAsync(file), second = Bundle.OpenAsync(file);
        Bundle? bundle = Bundle.Open(file);
        Finish(first);
        Finish(second);
        Assert.Same(bundle, first.Bundle);
        Assert.Same(bundle, second.Bundle);
        bundle!.Close(withObjects: false);
        Assert.True(bundle == null);
        Assert.NotSame(bundle, Bundle.Open(file));
    }

    [Fact]
    public void Results_of_requests_come_on_a_later_frame()
    {
        string file = Write("a", ("a.txt", "a"), ("b.txt", "b"));
        var opener = new SceneObject("opener").AddComponent<Opener>();
        opener.Ask = () => Bundle.OpenAsync(File.ReadAllBytes(file));
        Step();
        Assert.False(opener.Request!.IsDone);
        Finish(opener.Request);
        Bundle bundle = ((BundleRequest)opener.Request).Bundle!;

        AssetRequest read = bundle.ReadAsync(FullName("a.txt")), all = bundle.ReadWithSubAssetsAsync(FullName("b.txt"), typeof(TextAsset));
        EngineObject? early = bundle.Read(FullName("a.txt"));
        AssetRequest known = bundle.ReadAsync(FullName("a.txt")), missing = bundle.ReadAsync("missing");
        Assert.False(read.IsDone || known.IsDone || missing.IsDone);
        foreach (AssetRequest request in new[] { read, all, known, missing })
            Finish(request);
        Assert.Same(early, read.Asset);
        Assert.Same(early, known.Asset);
        Assert.Equal("b", ((TextAsset)all.All.Single()).Text);
        Assert.Null(missing.Asset);
    }

    [Fact]
    public void An_asset_arrives_with_all_that_it_needs()
    {
        Bundle notes = Open("notes", ("note.txt", "x"));
        Open("base", ("base.prefab", """{ "components": [ { "type": "Sample", "note": "note.txt" } ] }"""));
        Bundle top = Open("top", ("top.prefab", """{ "from": "base.prefab" }"""));
        Assert.Equal(3, AssetLoader.GetLoadOrder(top, FullName("top.prefab")).Count);
        AssetRequest request = top.ReadAsync(FullName("top.prefab"));
        Finish(request);
        Assert.NotNull(notes.FindLoaded(FullName("note.txt")));
        Assert.Equal("x", ((Template)request.Asset!).Instantiate().GetComponent<Sample>()!.Note!.Text);
    }

    [Fact]
    public void Requests_for_what_is_under_way_share_one_fetch()
    {
        Bundle notes = Open("notes", ("note.txt", "x"));
        string needs = """{ "components": [ { "type": "Sample", "note": "note.txt" } ] }""";
        Bundle top = Open("top", ("a.prefab", needs), ("b.prefab", needs));
        AssetLoader note = notes.GetLoader(FullName("note.txt"));
        Assert.Same(note, AssetLoader.GetLoadOrder(top, FullName("a.prefab"))[0]);
        AssetRequest[] requests = [.. new[] { "a", "a", "b" }.Select(name => top.ReadAsync(FullName(name + ".prefab")))];
        Assert.Same(note, AssetLoader.GetLoadOrder(top, FullName("b.prefab"))[0]);
        foreach (AssetRequest request in requests)
            Finish(request);
        Assert.Same(requests[0].Asset, requests[1].Asset);

        // Whoever got it first lets go of it before the others do: these get it all the same.
        Engine.Assets.Release(requests[0].Asset!);
        requests = [top.ReadAsync(FullName("a.prefab")), top.ReadAsync(FullName("a.prefab"))];
        Engine.Assets.Release(top.Read(FullName("a.prefab"))!);
        foreach (AssetRequest request in requests)
            Finish(request);
        Assert.True(requests[1].Asset != null);
    }

    [Fact]
    public void A_broken_bundle_gives_nothing_and_one_line_in_the_log()
    {
        ExpectErrors();
        string file = Write("a", ("a.txt", "a"));
        File.WriteAllText(file, "this is no archive");
        Assert.Null(Bundle.Open(file));
        Assert.Null(Bundle.Open(file + ".missing"));
        BundleRequest request = Bundle.OpenAsync([1, 2, 3]);
        Finish(request);
        Assert.Null(request.Bundle);
        Assert.NotNull(request.Error);
        Assert.Equal(3, Errors.Count);
    }

    [Theory]
    [InlineData("")]
    [InlineData("[]")]
    [InlineData("""{ "Assets": null }""")]
    [InlineData("""{ "Assets": { "a.txt": null } }""")]
    [InlineData("""{ "Needs": { "a.txt": [null] } }""")]
    public void A_useless_table_of_contents_ends_the_request_with_an_error(string table)
    {
        ExpectErrors();
        var file = new MemoryStream();
        using (var archive = new ZipArchive(file, ZipArchiveMode.Create, leaveOpen: true))
        using (var writer = new StreamWriter(archive.CreateEntry(BundleInfo.FILE_NAME).Open()))
            writer.Write(table);
        BundleRequest request = Bundle.OpenAsync(file.ToArray());
        Finish(request);
        Assert.Null(request.Bundle);
        Assert.Equal(request.Error, Assert.Single(Errors));
    }

    [Theory]
    [InlineData(24, 24)]
    [InlineData(20, 24)]
    public void A_damaged_length_takes_no_memory(int firstField, int lastField)
    {
        string file = Write("a", ("a.txt", "some text"));
        byte[] bytes = File.ReadAllBytes(file);
        // The archive's directory holds the packed length at 20 and the whole one at 24 of each entry.
        int entry = bytes.AsSpan().LastIndexOf("PK\x01\x02"u8);
        for (int field = firstField; field <= lastField; field += 4)
            BitConverter.TryWriteBytes(bytes.AsSpan(entry + field), 1_700_000_000);
        File.WriteAllBytes(file, bytes);

        Bundle bundle = Bundle.Open(file)!;
        long before = GC.GetAllocatedBytesForCurrentThread();
        Assert.Null(bundle.Read(FullName("a.txt")));
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 1_000_000);
        Assert.Single(Errors);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Assets_find_one_another_across_bundles_whichever_was_opened_first(bool neededFirst)
    {
        (string, (string, string)[])[] bundles =
        [
            ("needed", [("Text/a.txt", "a")]),
            ("needing", [("x.prefab", """{ "components": [ { "type": "Sample", "note": "Text/a.txt" } ] }""")]),
        ];
        if (!neededFirst)
            Array.Reverse(bundles);
        foreach ((string name, (string, string)[] files) in bundles)
            Open(name, files);
        Bundle needing = Bundle.AllOpen.Single(b => b.Name == "needing"), needed = Bundle.AllOpen.Single(b => b.Name == "needed");
        Sample sample = Read<Template>(needing, "x.prefab").Instantiate().GetComponent<Sample>()!;
        Assert.Same(needed.Read(FullName("Text/a.txt")), sample.Note);
    }

    [Fact]
    public void Templates_that_start_from_one_another_end()
    {
        Bundle bundle = Open("a", ("a.prefab", """{ "from": "b.prefab" }"""), ("b.prefab", """{ "from": "a.prefab" }"""));
        Assert.NotNull(bundle.Read(FullName("a.prefab")));
        Assert.Single(Errors);
    }

    [Fact]
    public void Closing_a_bundle_keeps_or_destroys_what_was_read()
    {
        Bundle first = Open("a", ("a.txt", "a")), second = Open("b", ("a.txt", "a"));
        EngineObject kept = first.Read(FullName("a.txt"))!, gone = second.Read(FullName("a.txt"))!;
        first.Close(withObjects: false);
        second.Close(withObjects: true);
        Assert.False(kept == null);
        Assert.True(gone == null);
        Assert.Null(first.Read(FullName("a.txt")));
    }

    [Fact]
    public void A_released_asset_is_none_and_is_read_anew()
    {
        Bundle bundle = Open("a", ("a.txt", "a"));
        EngineObject asset = bundle.Read(FullName("a.txt"))!;
        Engine.Assets.Release(asset);
        Assert.True(asset == null);
        Assert.NotNull(bundle.Read(FullName("a.txt")));
    }

    [Fact]
    public void Only_assets_that_nobody_holds_are_freed()
    {
        Bundle bundle = Open(
            "a",
            ("used.txt", "a"),
            ("unused.txt", "b"),
            ("x.prefab", """{ "components": [ { "type": "Sample", "note": "used.txt" } ] }"""));
        Sample sample = Instantiate(bundle);
        WeakReference unused = Touch(bundle, "unused.txt"), template = Touch(bundle, "x.prefab");
        Engine.Assets.FreeUnreferenced();
        Assert.False(unused.IsAlive || template.IsAlive);
        Assert.Same(sample.Note, bundle.Read(FullName("used.txt")));

        // In methods of their own, so that nothing is left on the stack.
        [MethodImpl(MethodImplOptions.NoInlining)]
        static Sample Instantiate(Bundle bundle) => Read<Template>(bundle, "x.prefab").Instantiate().GetComponent<Sample>()!;

        [MethodImpl(MethodImplOptions.NoInlining)]
        static WeakReference Touch(Bundle bundle, string path) => new(bundle.Read(FullName(path)));
    }

    [Fact]
    public void The_manifest_knows_direct_and_all_dependencies()
    {
        Bundle bundle = Open("Resources", (Manifest.ASSET_NAME, """{ "a": ["b", "c"], "b": ["d"], "c": ["d"], "d": [] }"""));
        var manifest = (Manifest)bundle.Read(Manifest.ASSET_NAME)!;
        Assert.Equal(["a", "b", "c", "d"], manifest.Bundles);
        Assert.Equal(["b", "c"], manifest.GetDirectDependencies("a"));
        Assert.Equal(["b", "c", "d"], manifest.GetAllDependencies("a"));
        Assert.Empty(manifest.GetAllDependencies("unknown"));
    }

    private sealed class Opener : Behaviour
    {
        public Func<AsyncRequest>? Ask { get; set; }
        public AsyncRequest? Request { get; private set; }
        protected internal override void OnFrame() => Request ??= Ask!();
    }
}

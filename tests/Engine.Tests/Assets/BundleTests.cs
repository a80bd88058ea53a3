/*
 * Checks how bundles are opened, read and closed, and how their assets are loaded, shared and
 * released. A test writes small archives through the helpers of the base class, which complete
 * short names to full ones and derive the needs of a file from the quoted paths in its text. It
 * then reads directly, with the result at hand on return, or by request, where frames have to run
 * before the result is there. References are resolved across the open bundles, so the bundle of a
 * target must be open before the asset that refers to it is read. Tests of failures count the
 * logged errors.
 */
using System.IO.Compression;
using System.Runtime.CompilerServices;
using Xunit;

namespace Engine.Tests.Assets;

public sealed class BundleTests : BundleTest
{
    /// <summary>A template with a component that refers to the asset "note.txt".</summary>
    private const string TEMPLATE_WITH_NOTE = """{ "components": [ { "type": "Sample", "note": "note.txt" } ] }""";

    [Fact]
    public void An_asset_is_read_only_once_and_its_name_ignores_case()
    {
        // The helper puts the resources root in front of this name, so the path that is read below
        // differs from the stored one in case alone.
        Bundle bundle = OpenBundle("a", ("Config/Item.lua.txt", "items"));

        var text = (TextAsset)bundle.Read("assets/resources/config/item.lua.TXT")!;

        // The last extension is cut off and the rest stays: "Item.lua.txt" gives "Item.lua". The
        // capital letter comes from the stored name, not from the path that was asked for.
        Assert.Equal("Item.lua", text.Name);
        Assert.Equal("items", text.Text);
        Assert.Same(text, bundle.Read("Assets/Resources/Config/Item.lua.txt", typeof(TextAsset)));
        Assert.Same(text, Assert.Single(bundle.ReadWithSubAssets(GetFullName("Config/Item.lua.txt"), typeof(TextAsset))));
    }

    [Fact]
    public void A_bundle_returns_only_assets_of_the_requested_type()
    {
        // Files ending in .txt and .bytes both become text assets, which is why two are expected
        // below.
        Bundle bundle = OpenBundle("resources_config.assets", ("Config/Item.lua.txt", "items"), ("Config/raw.bytes", "\0"));

        Assert.Equal("resources_config.assets", bundle.Name);
        Assert.False(bundle.IsScene);
        Assert.Equal(2, bundle.AssetNames.Count);
        Assert.Equal(2, bundle.ReadAll<TextAsset>().Length);
        Assert.Empty(bundle.ReadAll<Template>());
        // An asset of another type and a name that doesn't exist give the same result, null, and
        // no exception.
        Assert.Null(bundle.Read(GetFullName("Config/Item.lua.txt"), typeof(Template)));
        Assert.Null(bundle.Read(GetFullName("missing.txt")));
    }

    [Fact]
    public void Opening_a_file_again_returns_the_same_bundle_until_it_is_closed()
    {
        string file = WriteBundle("a", ("a.txt", "a"));

        BundleRequest firstRequest = Bundle.OpenAsync(file);
        BundleRequest secondRequest = Bundle.OpenAsync(file);
        // No frame runs between the two requests and this direct call, so all three have to agree
        // on one bundle while the requests are still open.
        Bundle? bundle = Bundle.Open(file);
        WaitFor(firstRequest);
        WaitFor(secondRequest);
        Assert.Same(bundle, firstRequest.Bundle);
        Assert.Same(bundle, secondRequest.Bundle);

        bundle!.Close(withObjects: false);
        // The variable still holds the object. The comparison is true because the equality
        // operator of the engine treats a closed bundle as null. The next assertion compares
        // references instead, so it proves that a new bundle was opened.
        Assert.True(bundle == null);
        Assert.NotSame(bundle, Bundle.Open(file));
    }

    [Fact]
    public void A_request_to_open_a_bundle_is_never_done_in_the_same_frame()
    {
        string file = WriteBundle("a", ("a.txt", "a"));
        var component = new SceneObject("component").AddComponent<RequestStarter>();
        // The component starts the request from within a frame. Starting it here in the test,
        // between two frames, would not show whether it can finish in the frame that it began in.
        component.StartRequest = () => Bundle.OpenAsync(File.ReadAllBytes(file));

        // This one step runs the first frame of the component, which starts the request, and
        // returns at the end of that same frame.
        Step();
        Assert.False(component.Request!.IsDone);

        WaitFor(component.Request);
        Assert.NotNull(((BundleRequest)component.Request).Bundle);
    }

    [Fact]
    public void A_request_for_an_asset_is_not_done_at_once_even_if_the_asset_is_loaded_or_missing()
    {
        Bundle bundle = OpenBundle("a", ("a.txt", "a"), ("b.txt", "b"));

        AssetRequest requestBeforeLoading = bundle.ReadAsync(GetFullName("a.txt"));
        AssetRequest requestWithSubAssets = bundle.ReadWithSubAssetsAsync(GetFullName("b.txt"), typeof(TextAsset));
        // This direct read lies between the requests on purpose: the one above starts while the
        // asset isn't loaded, the one below when it is. The file "b.txt" is never read directly,
        // so its request must load it by itself.
        EngineObject? asset = bundle.Read(GetFullName("a.txt"));
        AssetRequest requestAfterLoading = bundle.ReadAsync(GetFullName("a.txt"));
        AssetRequest requestForMissing = bundle.ReadAsync("missing");
        Assert.False(requestBeforeLoading.IsDone);
        Assert.False(requestAfterLoading.IsDone);
        Assert.False(requestForMissing.IsDone);

        foreach (AssetRequest request in new[] { requestBeforeLoading, requestWithSubAssets, requestAfterLoading, requestForMissing })
            WaitFor(request);
        // The direct read and both requests for "a.txt" must end with one object, whichever of
        // them began first.
        Assert.Same(asset, requestBeforeLoading.Asset);
        Assert.Same(asset, requestAfterLoading.Asset);
        Assert.Equal("b", ((TextAsset)requestWithSubAssets.All.Single()).Text);
        Assert.Null(requestForMissing.Asset);
    }

    [Fact]
    public void A_request_for_an_asset_also_loads_the_assets_that_it_needs()
    {
        Bundle notes = OpenBundle("notes", ("note.txt", "x"));
        // The bundle isn't kept in a variable. The template in "top" finds its base by name among
        // the open bundles, and that base in turn needs the note from a third one.
        OpenBundle("base", ("base.prefab", TEMPLATE_WITH_NOTE));
        Bundle top = OpenBundle("top", ("top.prefab", """{ "from": "base.prefab" }"""));
        // The two templates and the note.
        Assert.Equal(3, AssetLoader.GetLoadOrder(top, GetFullName("top.prefab")).Count);

        AssetRequest request = top.ReadAsync(GetFullName("top.prefab"));
        WaitFor(request);

        // This is checked before the template is instantiated, so the request alone must have
        // brought in the note.
        Assert.NotNull(notes.FindLoaded(GetFullName("note.txt")));
        Assert.Equal("x", ((Template)request.Asset!).Instantiate().GetComponent<Sample>()!.Note!.Text);
    }

    [Fact]
    public void Requests_that_need_the_same_file_share_its_loader()
    {
        Bundle notes = OpenBundle("notes", ("note.txt", "x"));
        Bundle top = OpenBundle("top", ("a.prefab", TEMPLATE_WITH_NOTE), ("b.prefab", TEMPLATE_WITH_NOTE));
        // The note is loaded first, because the templates need it.
        AssetLoader noteLoader = notes.GetLoader(GetFullName("note.txt"));
        // The load order puts needed files before the files that need them, so the note is at
        // index 0 and the template after it.
        Assert.Same(noteLoader, AssetLoader.GetLoadOrder(top, GetFullName("a.prefab"))[0]);

        AssetRequest firstA = top.ReadAsync(GetFullName("a.prefab"));
        AssetRequest secondA = top.ReadAsync(GetFullName("a.prefab"));
        AssetRequest b = top.ReadAsync(GetFullName("b.prefab"));
        // The requests are open and no frame has run yet, so the loader of the note must still be
        // the one from the start, now for the other template.
        Assert.Same(noteLoader, AssetLoader.GetLoadOrder(top, GetFullName("b.prefab"))[0]);

        WaitFor(firstA);
        WaitFor(secondA);
        WaitFor(b);
        Assert.Same(firstA.Asset, secondA.Asset);
    }

    [Fact]
    public void A_request_gets_its_asset_even_if_the_asset_is_released_while_the_request_runs()
    {
        Bundle bundle = OpenBundle("a", ("a.prefab", TEMPLATE_WITH_NOTE), ("note.txt", "x"));
        string template = GetFullName("a.prefab");
        // The template has been loaded and released before, so the bundle has to read it again.
        AssetRequest earlierRequest = bundle.ReadAsync(template);
        WaitFor(earlierRequest);
        Engine.Assets.Release(earlierRequest.Asset!);

        // Both requests are pending when the next line reads the template directly and releases it
        // at once. A request that simply took over that object would end with a destroyed asset.
        AssetRequest[] requests = [bundle.ReadAsync(template), bundle.ReadAsync(template)];
        Engine.Assets.Release(bundle.Read(template)!);
        foreach (AssetRequest request in requests)
            WaitFor(request);

        // The comparison uses the operator of the engine, for which a released asset equals null.
        // Assert.NotNull would look at the reference alone and accept a released one.
        Assert.All(requests, request => Assert.True(request.Asset != null));
    }

    [Fact]
    public void Opening_an_unusable_bundle_returns_null_and_logs_one_error()
    {
        ExpectErrors();
        string file = WriteBundle("a", ("a.txt", "a"));
        // The three failures are a file that isn't an archive, a file that doesn't exist, and
        // bytes that are no archive. The count of errors goes from 1 to 2 to 3, so none of them is
        // logged twice.
        File.WriteAllText(file, "this is no archive");

        Assert.Null(Bundle.Open(file));
        Assert.Single(Errors);

        Assert.Null(Bundle.Open(file + ".missing"));
        Assert.Equal(2, Errors.Count);

        BundleRequest request = Bundle.OpenAsync([1, 2, 3]);
        WaitFor(request);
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
    public void A_bundle_with_an_incomplete_table_of_contents_is_refused(string table)
    {
        ExpectErrors();
        var file = new MemoryStream();
        // An archive in create mode writes its directory when it is disposed, so the bytes may be
        // taken only after this block. The writer is disposed first, which completes the entry
        // before the archive ends.
        using (var archive = new ZipArchive(file, ZipArchiveMode.Create, leaveOpen: true))
        using (var writer = new StreamWriter(archive.CreateEntry(BundleInfo.FILE_NAME).Open()))
            writer.Write(table);

        BundleRequest request = Bundle.OpenAsync(file.ToArray());
        WaitFor(request);

        Assert.Null(request.Bundle);
        // The request carries the same text that was logged, and the problem is logged once.
        Assert.Equal(request.Error, Assert.Single(Errors));
    }

    /// <summary>The directory of the archive contains two lengths for each file, compressed and uncompressed.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_damaged_file_with_a_huge_length_does_not_reserve_that_much_memory(bool isCompressedLengthDamagedToo)
    {
        // Both offsets count from the signature of an entry in the directory of a ZIP archive.
        // Each length takes four bytes, as many as the int that is written over it.
        const int COMPRESSED_LENGTH_OFFSET = 20, LENGTH_OFFSET = 24;
        const int HUGE_LENGTH = 1_700_000_000;
        const int MAX_ALLOCATED_BYTES = 1_000_000;
        string file = WriteBundle("a", ("a.txt", "some text"));
        byte[] bytes = File.ReadAllBytes(file);
        // The search runs from the end, so it finds the last entry of the directory. The test
        // relies on this being "a.txt": the bundle must still open, and just the read of that file
        // may fail.
        int directoryEntry = bytes.AsSpan().LastIndexOf("PK\x01\x02"u8);
        BitConverter.TryWriteBytes(bytes.AsSpan(directoryEntry + LENGTH_OFFSET), HUGE_LENGTH);
        if (isCompressedLengthDamagedToo)
            BitConverter.TryWriteBytes(bytes.AsSpan(directoryEntry + COMPRESSED_LENGTH_OFFSET), HUGE_LENGTH);
        File.WriteAllBytes(file, bytes);
        Bundle bundle = Bundle.Open(file)!;

        // The counter covers the current thread and is taken after the bundle was opened, so the
        // difference is what the direct read allocates. The limit of 1,000,000 bytes lies far
        // below the false length of 1,700,000,000.
        long allocatedBefore = GC.GetAllocatedBytesForCurrentThread();
        Assert.Null(bundle.Read(GetFullName("a.txt")));

        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - allocatedBefore, 0, MAX_ALLOCATED_BYTES);
        Assert.Single(Errors);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void An_asset_finds_another_one_in_a_bundle_that_was_opened_earlier_or_later(bool isOtherOpenedFirst)
    {
        string notesFile = WriteBundle("notes", ("note.txt", "x"));
        string templatesFile = WriteBundle("templates", ("x.prefab", TEMPLATE_WITH_NOTE));
        string[] files = isOtherOpenedFirst ? [notesFile, templatesFile] : [templatesFile, notesFile];
        foreach (string file in files)
            Bundle.Open(file);
        // These calls return the bundles that are open already.
        Bundle notes = Bundle.Open(notesFile)!;
        Bundle templates = Bundle.Open(templatesFile)!;

        // Nothing is read before both bundles are open, so the note can be found by its name in
        // either order of opening.
        Sample sample = ReadAsset<Template>(templates, "x.prefab").Instantiate().GetComponent<Sample>()!;

        Assert.Same(notes.Read(GetFullName("note.txt")), sample.Note);
    }

    [Fact]
    public void Two_templates_that_start_from_each_other_are_read_with_one_error()
    {
        // Reading "a.prefab" leads to "b.prefab" and back again. The loop has to be cut, still
        // give a template, and be reported once rather than once per file.
        Bundle bundle = OpenBundle("a", ("a.prefab", """{ "from": "b.prefab" }"""), ("b.prefab", """{ "from": "a.prefab" }"""));

        Assert.NotNull(bundle.Read(GetFullName("a.prefab")));
        Assert.Single(Errors);
    }

    [Fact]
    public void Closing_a_bundle_can_keep_or_destroy_its_assets()
    {
        Bundle first = OpenBundle("a", ("a.txt", "a"));
        // Both bundles contain an asset of the same name, and each makes an object of its own.
        // Otherwise, closing the second one would destroy the asset that the first one leaves
        // alive.
        Bundle second = OpenBundle("b", ("a.txt", "a"));
        EngineObject kept = first.Read(GetFullName("a.txt"))!;
        EngineObject destroyed = second.Read(GetFullName("a.txt"))!;

        first.Close(withObjects: false);
        second.Close(withObjects: true);

        Assert.False(kept == null);
        Assert.True(destroyed == null);
        // The kept asset lives on, but a closed bundle no longer hands it out.
        Assert.Null(first.Read(GetFullName("a.txt")));
    }

    [Fact]
    public void A_released_asset_equals_null_and_can_be_read_again()
    {
        Bundle bundle = OpenBundle("a", ("a.txt", "a"));
        EngineObject asset = bundle.Read(GetFullName("a.txt"))!;

        Engine.Assets.Release(asset);

        // As with a closed bundle, the variable still refers to the object, and the operator
        // reports it as null. The next read then has to yield a usable asset again.
        Assert.True(asset == null);
        Assert.NotNull(bundle.Read(GetFullName("a.txt")));
    }

    [Fact]
    public void Only_assets_without_references_are_freed()
    {
        Bundle bundle = OpenBundle("a", ("note.txt", "a"), ("unused.txt", "b"), ("x.prefab", TEMPLATE_WITH_NOTE));
        // The sample refers to the note but not to the template that it was made from. So the note
        // must survive, while the template may go together with the unused text.
        Sample sample = Instantiate(bundle);
        WeakReference unused = ReadWithoutReference(bundle, "unused.txt");
        WeakReference template = ReadWithoutReference(bundle, "x.prefab");

        Engine.Assets.FreeUnreferenced();

        // A weak reference doesn't keep its target in memory, so it shows whether the garbage
        // collector really took the asset.
        Assert.False(unused.IsAlive);
        Assert.False(template.IsAlive);
        // Using the sample here also keeps it, and with it the note, reachable while the assets
        // are freed.
        Assert.Same(sample.Note, bundle.Read(GetFullName("note.txt")));

        // These are methods of their own, so that no reference to an asset remains on the stack of the test.
        [MethodImpl(MethodImplOptions.NoInlining)]
        static Sample Instantiate(Bundle bundle) =>
            ReadAsset<Template>(bundle, "x.prefab").Instantiate().GetComponent<Sample>()!;

        [MethodImpl(MethodImplOptions.NoInlining)]
        static WeakReference ReadWithoutReference(Bundle bundle, string path) => new(bundle.Read(GetFullName(path)));
    }

    [Fact]
    public void The_manifest_lists_direct_and_indirect_dependencies()
    {
        // The name of the manifest is passed on without the resources root. Its text maps the name
        // of a bundle to the bundles that it needs directly.
        Bundle bundle = OpenBundle("Resources", (Manifest.ASSET_NAME, """{ "a": ["b", "c"], "b": ["d"], "c": ["d"], "d": [] }"""));

        var manifest = (Manifest)bundle.Read(Manifest.ASSET_NAME)!;

        Assert.Equal(["a", "b", "c", "d"], manifest.Bundles);
        Assert.Equal(["b", "c"], manifest.GetDirectDependencies("a"));
        // "a" reaches "d" through "b" and through "c", but "d" is listed once. A name that the
        // manifest doesn't know gives an empty list.
        Assert.Equal(["b", "c", "d"], manifest.GetAllDependencies("a"));
        Assert.Empty(manifest.GetAllDependencies("unknown"));
    }

    /// <summary>Starts a request in its first frame.</summary>
    private sealed class RequestStarter : Behaviour
    {
        /// <summary>
        /// This must be set before the first frame of the component, because OnFrame calls it
        /// without a check for null.
        /// </summary>
        public Func<AsyncRequest>? StartRequest { get; set; }
        public AsyncRequest? Request { get; private set; }
        /// <summary>
        /// The request is created in the first frame and kept, so later frames don't start another
        /// one.
        /// </summary>
        protected internal override void OnFrame() => Request ??= StartRequest!();
    }
}

/*
 * Checks what SceneObject.Copy and Template.Instantiate carry over. CreateSource builds a small
 * tree whose Settings component holds plain values, an asset, a delegate and references to the
 * tree's own child; most tests copy it and compare the copy with the source. References within the
 * tree must lead to the copy's own objects, while assets and outside objects stay shared. The
 * template test reads the order of hooks from HookRecorder, and the last test copies the engine's
 * exported component types one by one.
 */
using Xunit;

namespace Engine.Tests.Objects;

public sealed class CopyTests : WorldTest
{
    // Settings of the source.
    private const int NUMBER = 7;
    private static readonly int[] mNumbers = [1, 2];
    private static readonly Vector3 mVector = new(4, 5, 6);
    private static readonly Vector3 mChildPosition = new(1, 2, 3);

    /// <summary>
    /// The template test expects an empty list of calls, so whatever earlier tests left in the
    /// static list must go first.
    /// </summary>
    public CopyTests() => HookRecorder.Calls.Clear();

    [Fact]
    public void A_copy_has_the_same_children_and_settings_as_its_source()
    {
        SceneObject source = CreateSource();

        SceneObject copy = SceneObject.Copy(source);

        Assert.Equal("source", copy.Name);
        Assert.Equal(source.Layer, copy.Layer);
        Assert.Equal(source.Tag, copy.Tag);
        Assert.True(copy.ActiveSelf);
        Transform child = copy.Transform.Find("child")!;
        // CreateSource switches off the child and its Settings separately, so the copy must keep
        // two independent flags.
        Assert.False(child.SceneObject.ActiveSelf);
        Assert.False(child.GetComponent<Settings>()!.Enabled);
        Assert.Equal(mChildPosition, child.LocalPosition);

        var settings = copy.GetComponent<Settings>()!;
        Assert.Equal(NUMBER, settings.Number);
        Assert.Equal(mVector, settings.Vector);
        // Assert.Equal compares arrays by their elements, so this would also pass for a shared
        // array; the next test checks that the arrays are distinct.
        Assert.Equal(mNumbers, settings.Numbers);
        // Delegates and members with the attribute NotCopied aren't copied.
        Assert.Null(settings.Callback);
        // The source has 3 here, so 0 shows that the copy kept the value of a new component.
        Assert.Equal(0, settings.NotCopied);
    }

    [Fact]
    public void A_copy_shares_assets_but_refers_to_its_own_children_and_arrays()
    {
        SceneObject source = CreateSource();
        var sourceSettings = source.GetComponent<Settings>()!;

        SceneObject copy = SceneObject.Copy(source);

        var settings = copy.GetComponent<Settings>()!;
        Assert.Same(sourceSettings.Asset, settings.Asset);
        Assert.NotSame(sourceSettings.Numbers, settings.Numbers);
        Transform child = copy.Transform.Find("child")!;
        // In the source these references lead to the source's child. In the copy they must lead to
        // the copy's child, whether they stand in a field, in a list or inside a nested object.
        Assert.Same(child, settings.Reference);
        Assert.Same(child.SceneObject, settings.List[0]);
        Assert.Same(child, settings.Data!.Reference);
    }

    [Fact]
    public void A_copy_keeps_references_to_other_objects_and_leaves_out_destroyed_components()
    {
        // This object isn't part of the copied tree, so it has no counterpart in the copy to which
        // the reference could be turned.
        Transform outside = new SceneObject("outside").Transform;
        SceneObject source = CreateSource();
        source.GetComponent<Settings>()!.Reference = outside;
        // Destroy takes effect at the end of the frame, and no step follows, so the component is
        // still waiting for its end when the copy is made.
        EngineObject.Destroy(source.AddComponent<HookRecorder>());

        SceneObject copy = SceneObject.Copy(source, outside);

        Assert.Same(outside, copy.GetComponent<Settings>()!.Reference);
        Assert.Same(outside, copy.Transform.Parent);
        Assert.Null(copy.GetComponent<HookRecorder>());
    }

    [Fact]
    public void Only_the_copies_of_a_template_run_hooks()
    {
        Template template = Template.Build("template", () =>
        {
            HookRecorder root = HookRecorder.Create("root");
            HookRecorder.Create("child", root.Transform);
            HookRecorder.Create("inactive", root.Transform).SceneObject.SetActive(false);
            return root.SceneObject;
        });
        Step();
        // Not even the creation hooks may run while a template is built, although its function
        // adds components in the usual way.
        Assert.Equal("", HookRecorder.TakeCalls());
        Assert.Null(SceneObject.Find("root"));

        // All behaviours are created before the first one is enabled.
        SceneObject copy = template.Instantiate();
        // The third object is switched off, so its behaviour is created but missing among the
        // enabled ones.
        Assert.Equal("root.created child.created inactive.created root.enabled child.enabled", HookRecorder.TakeCalls());
        Assert.Same(copy, SceneObject.Find("root"));
        Step();
        Assert.StartsWith("root.start child.start root.frame", HookRecorder.TakeCalls(), StringComparison.Ordinal);

        var inactiveParent = new SceneObject("parent");
        inactiveParent.SetActive(false);
        template.Instantiate(inactiveParent.Transform);
        // An inactive parent holds back the enabled hooks of the whole copy, but not the creation
        // hooks.
        Assert.Equal("root.created child.created inactive.created", HookRecorder.TakeCalls());
    }

    /// <summary>
    /// The types are found by reflection, so a new public component is tested without a change
    /// here. Abstract classes can't be created and are left out.
    /// </summary>
    public static TheoryData<Type> ComponentTypes =>
    [
        .. typeof(Component).Assembly.GetExportedTypes()
            .Where(type => type.IsAssignableTo(typeof(Component)) && !type.IsAbstract),
    ];

    /// <summary>Fails if a setting changes another one when it is copied, or can't be copied.</summary>
    [Theory]
    [MemberData(nameof(ComponentTypes))]
    public void All_settings_of_the_engines_components_have_the_same_value_in_a_copy(Type type)
    {
        var source = new SceneObject("source");
        // Switched off before the component is added, so that neither it nor its copy is enabled,
        // and no enabled hook can change a setting before the comparison.
        source.SetActive(false);
        Component component = source.AddComponent(type);

        Component copy = SceneObject.Copy(source).GetComponent(type)!;

        // Settings of reference types are skipped, because a copy may rightly hold another object
        // than its source, such as its own array or child.
        foreach (Setting setting in Setting.GetAll(type))
            if (setting.IsCopied && setting.Type.IsValueType)
                Assert.Equal(GetValue(component, setting), GetValue(copy, setting));

        // A setting can be a property or a field. GetProperty returns null for the name of a
        // field, and the second half then looks for the field.
        static object? GetValue(Component component, Setting setting) =>
            component.GetType().GetProperty(setting.Name)?.GetValue(component) ??
            component.GetType().GetField(setting.Name)?.GetValue(component);
    }

    /// <summary>Creates an object with an inactive child. The settings of the object refer to the child.</summary>
    private static SceneObject CreateSource()
    {
        var source = new SceneObject("source") { Layer = 5, Tag = "tag" };
        Transform child = new SceneObject("child").Transform;
        child.SetParent(source.Transform);
        child.LocalPosition = mChildPosition;
        child.SceneObject.AddComponent<Settings>().Enabled = false;
        child.SceneObject.SetActive(false);

        var settings = source.AddComponent<Settings>();
        settings.Number = NUMBER;
        settings.Vector = mVector;
        settings.Asset = new TextAsset("text", []);
        settings.Reference = child;
        settings.List = [child.SceneObject];
        // The spread makes a new array, so the source doesn't hold the static one that the tests
        // compare with.
        settings.Numbers = [.. mNumbers];
        settings.Data = new() { Reference = child };
        settings.Callback = () => { };
        settings.NotCopied = 3;
        return source;
    }

    /// <summary>A component with one setting of each kind.</summary>
    private sealed class Settings : Behaviour
    {
        /// <summary>
        /// The first four settings are fields and the others properties, so the tests cover both
        /// kinds of member.
        /// </summary>
        public int Number;
        public Transform? Reference;
        public List<SceneObject> List = [];
        public Action? Callback;
        public Vector3 Vector { get; set; }
        public TextAsset? Asset { get; set; }
        public int[] Numbers { get; set; } = [];
        public Data? Data { get; set; }
        [NotCopied]
        public int NotCopied { get; set; }
    }

    /// <summary>
    /// This is a plain object and not a component; it lets the tests check a reference that lies
    /// one level below the component's own settings.
    /// </summary>
    [Serializable]
    private sealed class Data
    {
        public Transform? Reference { get; set; }
    }
}

/*
 * Tests the interface helpers of CommonHelper: choosing the camera that popups belong to, showing
 * messages and masks, waiting for a confirmation, fitting images and copying material properties.
 * The tests build the objects that the helpers look up by name, such as "LoadingUICamera",
 * "UICamera", "PopupLayer" and "bg", so these names must match the ones the helpers expect.
 * Buttons are clicked by calling their handlers, and Step advances the frames that routines,
 * selection and key input need.
 */
using System.Numerics;
using Engine;

namespace Kestrun.Tests.Util;

public class UiHelperTests : WorldTest
{
    /// <summary>The screen has the size of the design area until its real size is calculated.</summary>
    private static readonly Vector2 mScreenSize = new(WindowHelper.DesignWidth, WindowHelper.DesignHeight);

    /// <summary>
    /// Without a parent, the camera stays at the root of the scene.
    /// </summary>
    private static SceneObject AddCamera(string name, float depth, Transform? parent = null)
    {
        var go = new SceneObject(name, typeof(Camera));
        go.GetComponent<Camera>()!.Depth = depth;
        if (parent != null)
            go.Transform.SetParent(parent);
        return go;
    }

    /// <summary>
    /// The camera sits below a new "Canvas" object, so destroying that object also destroys the
    /// camera and the popups below it.
    /// </summary>
    private static SceneObject AddLoadingCamera(float depth) =>
        AddCamera("LoadingUICamera", depth, new SceneObject("Canvas").Transform);

    private static RectTransform AddRect(string name, float width, float height, Transform? parent = null)
    {
        var rect = (RectTransform)new SceneObject(name, typeof(RectTransform)).Transform;
        if (parent != null)
            rect.SetParent(parent, keepWorld: false);
        rect.SetSize(new(width, height));
        return rect;
    }

    /// <summary>
    /// At equal depth, the loading camera wins. If the game camera is higher, popups go to its
    /// child "PopupLayer" and not to the camera itself.
    /// </summary>
    [Theory]
    [InlineData(10, 10, "LoadingUICamera")]
    [InlineData(9, 10, "PopupLayer")]
    public void Popups_are_added_to_the_interface_camera_on_top(float loadingDepth, float gameDepth, string parent)
    {
        AddLoadingCamera(loadingDepth);
        new SceneObject("PopupLayer").Transform.SetParent(AddCamera("UICamera", gameDepth).Transform);

        Assert.Equal(parent, CommonHelper.GetUIPopupParent()!.Name);
    }

    [Fact]
    public void Open_popups_move_to_the_camera_that_comes_to_the_top()
    {
        using var content = new LoadingBundle();
        SceneObject loading = AddLoadingCamera(10);
        SceneObject game = AddCamera("UICamera", 5);

        // The loading camera has the greater depth, 10 against 5, but it doesn't count while it is
        // inactive.
        loading.SetActive(false);
        SceneObject panel = CommonHelper.ShowMsgPanel("Go?")!;
        Assert.Equal(game.Transform, panel.Transform.Parent);

        // The change is passed as an action, because the helper has to act around it: popups of
        // the camera that was on top before must follow to the one that is on top afterwards.
        CommonHelper.ChangeCameraAndMovePopups(() => loading.SetActive(true));
        Assert.Equal(loading.Transform, panel.Transform.Parent);

        CommonHelper.ChangeCameraAndMovePopups(() => loading.SetActive(false));
        Assert.Equal(game.Transform, panel.Transform.Parent);
    }

    [Theory]
    [InlineData(Key.Enter, "yes")]
    [InlineData(Key.Escape, "no")]
    public void Only_the_message_on_top_reacts_to_keys(Key key, string answer)
    {
        using var content = new LoadingBundle();
        AddLoadingCamera(0);
        var events = new SceneObject("EventSystem").AddComponent<EventSystem>();
        List<string> answers = [];
        // This message lies underneath. If it also reacted to Enter, "first" would appear among
        // the answers.
        CommonHelper.ShowMsgPanel("First?", () => answers.Add("first"));
        SceneObject panel = CommonHelper.ShowMsgPanel("Go?", () => answers.Add("yes"), () => answers.Add("no"))!;

        // The new panel is selected in the course of a frame, and the key press below relies on
        // that selection.
        Step();
        Assert.Equal(panel, events.Selected);

        Input.Simulate.Press(key, down: true);
        Step();
        Assert.Equal([answer], answers);
    }

    [Fact]
    public void WaitForConfirm_ends_after_3_seconds_if_the_message_cant_be_shown()
    {
        // There is no camera, so the message can't be shown. Both errors are logged before any
        // frame has run, because the routine starts at once.
        Routine routine = StartWaitForConfirm();
        Assert.Equal(1, CountErrors("GetUIPopupParent: can not find UI camera in scene!"));
        Assert.Equal(1, CountErrors("The player couldn't be asked to confirm: again?"));

        // Two seconds are less than the limit of 3, and the four seconds after the next step are
        // more.
        Step(frames: 1, seconds: 2);
        Assert.False(routine.IsDone);

        Step(frames: 1, seconds: 2);
        Assert.True(routine.IsDone);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Each_button_of_a_message_calls_its_action(bool dontDestroy)
    {
        AddLoadingCamera(0);
        List<string> answers = [];
        using var content = new LoadingBundle();
        SceneObject panel =
            CommonHelper.ShowMsgPanel("Go?", () => answers.Add("yes"), () => answers.Add("no"), dontDestroy)!;
        Assert.Equal("Go?", panel.Transform.Find("msgText")!.GetComponent<Text>()!.Value);

        Click(panel, "cancelBtn");
        // The variable still refers to the panel after it is destroyed. The comparison is true
        // because a destroyed engine object counts as equal to null. No frame passes between the
        // click and this check.
        bool isClosed = panel == null;
        Assert.Equal(!dontDestroy, isClosed);

        // Without an action for it, there is no cancel button.
        panel = CommonHelper.ShowMsgPanel("Go!", () => answers.Add("yes"))!;
        // The button still exists in the panel and is only deactivated. With dontDestroy, the
        // first panel is still open too, so the click below goes through the new reference.
        Assert.False(panel.Transform.Find("btnPanel/cancelBtn")!.SceneObject.ActiveSelf);
        Click(panel, "sureBtn");

        Assert.Equal(["no", "yes"], answers);
    }

    [Fact]
    public void WaitForConfirm_ends_when_the_player_has_confirmed_the_message()
    {
        AddLoadingCamera(0);
        using var content = new LoadingBundle();
        Routine routine = StartWaitForConfirm();

        Step(3);
        Assert.False(routine.IsDone);

        // The routine doesn't hand out its panel, so it is found by its name.
        Click(SceneObject.Find("msgPanel")!, "sureBtn");
        // The routine notices the closed message only when it runs again, which takes one frame.
        Step();
        Assert.True(routine.IsDone);
    }

    [Fact]
    public void WaitForConfirm_ends_when_the_message_is_destroyed_with_its_scene()
    {
        AddLoadingCamera(0);
        using var content = new LoadingBundle();
        Routine routine = StartWaitForConfirm();

        // No button is clicked here. The routine has to notice that its message is gone, or it
        // would wait forever.
        EngineObject.Destroy(SceneObject.Find("Canvas"));
        Step();

        Assert.True(routine.IsDone);
    }

    /// <summary>
    /// The routine runs on an object of its own at the root of the scene, so it survives when a
    /// test destroys "Canvas" with the message.
    /// </summary>
    private static Routine StartWaitForConfirm() =>
        new SceneObject("routines").AddComponent<Behaviour>().StartRoutine(CommonHelper.WaitForConfirm("again?"));

    /// <summary>
    /// Calls the handler of the button directly, so neither the position of the pointer nor
    /// anything that covers the button matters.
    /// </summary>
    private static void Click(SceneObject panel, string button) =>
        panel.Transform.Find("btnPanel/" + button)!.GetComponent<Button>()!.OnPointerClick(new PointerEvent());

    [Fact]
    public void A_clickable_mask_covers_the_screen_and_reports_clicks()
    {
        AddLoadingCamera(0);
        int clickCount = 0;
        SceneObject mask = CommonHelper.ShowClickableMask(() => clickCount++)!;

        mask.GetComponent<Button>()!.OnPointerClick(new PointerEvent());

        Assert.Equal(1, clickCount);
        Assert.Equal(mScreenSize, ((RectTransform)mask.Transform).Rect.Size);
    }

    [Fact]
    public void An_image_is_fitted_to_the_background_of_the_loading_screen_or_to_the_screen()
    {
        // This background differs in size from the screen, so the checks below can tell which of
        // the two an image was fitted to.
        AddRect("bg", 1200, 640, AddLoadingCamera(0).Transform);
        RectTransform image = AddRect("image", 400, 100);

        // The image keeps its proportions, 4 to 1.
        CommonHelper.SetSameRateScreenBg(image);
        // The height grows from 100 to 640, a factor of 6.4, and the width from 400 to 2560. The
        // image is wider than the background, 1200, but leaves no gap.
        Assert.Equal(new Vector2(4 * 640, 640), image.Rect.Size);

        // Takes over both sides of the background, which gives up the proportions of the image.
        CommonHelper.SetAssemblyLengthAdaptScreen(image);
        Assert.Equal(new Vector2(1200, 640), image.Rect.Size);

        CommonHelper.SetSizeFitScreen(image);
        Assert.Equal(mScreenSize, image.Rect.Size);
    }

    [Fact]
    public void A_material_property_is_copied_if_both_materials_have_it()
    {
        // Only the first shader has the property "_Cutoff".
        Material from = new(Shader.Find("Engine/Lit"));
        Material to = new(Shader.Find("Engine/Transparent"));
        from.Set("_RimWidth", 7f);
        from.Set("_Cutoff", 0.1f);

        // The target comes first and the source second.
        CommonHelper.CopyMaterialProperty(to, from, "_RimWidth", CommonHelper.ShaderPropertyType.Float);
        CommonHelper.CopyMaterialProperty(to, from, "_Cutoff", CommonHelper.ShaderPropertyType.Float);

        Assert.Equal(7, to.GetFloat("_RimWidth"));
        // The target lacks this property, so the copy is skipped and the value 0.1 must not show
        // up there.
        Assert.NotEqual(0.1f, to.GetFloat("_Cutoff"));
    }
}

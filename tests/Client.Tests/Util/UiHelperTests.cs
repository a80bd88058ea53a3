using System.Numerics;
using Engine;

namespace Kestrun.Tests.Util;

public class UiHelperTests : WorldTest
{
    private static SceneObject AddCamera(string name, float depth, Transform? parent = null)
    {
        var go = new SceneObject(name, typeof(Camera));
        go.GetComponent<Camera>()!.Depth = depth;
        if (parent != null)
            go.Transform.SetParent(parent);
        return go;
    }

    private static SceneObject AddLoadingCamera(float depth) =>
        AddCamera("LoadingUICamera", depth, new SceneObject("Canvas").Transform);

    private static RectTransform AddRect(string name, float width, float height, Transform? parent = null)
    {
        var rect = (RectTransform)new SceneObject(name, typeof(RectTransform)).Transform;
        if (parent != null)
            rect.SetParent(parent, false);
        rect.SetSize(new(width, height));
        return rect;
    }

    [Theory]
    [InlineData(10, 10, "LoadingUICamera")]
    [InlineData(9, 10, "PopupLayer")]
    public void Popups_go_to_the_interface_camera_on_top(float loading, float game, string parent)
    {
        AddLoadingCamera(loading);
        new SceneObject("PopupLayer").Transform.SetParent(AddCamera("UICamera", game).Transform);
        Assert.Equal(parent, CommonHelper.GetUIPopupParent()!.Name);
    }

    [Fact]
    public void Popups_stay_with_the_camera_that_is_seen()
    {
        using var content = new LoadingBundle();
        SceneObject loading = AddLoadingCamera(10), game = AddCamera("UICamera", 5);
        loading.SetActive(false);
        SceneObject panel = CommonHelper.ShowMsgPanel("Go?")!;
        Assert.Equal(game.Transform, panel.Transform.Parent);
        CommonHelper.ChangeTopCamera(() => loading.SetActive(true));
        Assert.Equal(loading.Transform, panel.Transform.Parent);
        CommonHelper.ChangeTopCamera(() => loading.SetActive(false));
        Assert.Equal(game.Transform, panel.Transform.Parent);
    }

    [Theory]
    [InlineData(Key.Enter, "yes")]
    [InlineData(Key.Escape, "no")]
    public void A_message_hears_the_keys_and_nobody_below_does(Key key, string answer)
    {
        using var content = new LoadingBundle();
        AddLoadingCamera(0);
        var events = new SceneObject("EventSystem").AddComponent<EventSystem>();
        List<string> answers = [];
        CommonHelper.ShowMsgPanel("First?", () => answers.Add("first"));
        SceneObject panel = CommonHelper.ShowMsgPanel("Go?", () => answers.Add("yes"), () => answers.Add("no"))!;
        Step();
        Assert.Equal(panel, events.Selected);
        Input.Simulate.Press(key, down: true);
        Step();
        Assert.Equal([answer], answers);
    }

    [Fact]
    public void A_question_that_cant_be_shown_holds_nobody_up_for_ever()
    {
        var asker = new SceneObject("asker").AddComponent<Behaviour>();
        Routine routine = asker.StartRoutine(CommonHelper.WaitForConfirm("again?"));
        Assert.Equal(1, CountErrors("GetUIPopupParent: can not find UI camera in scene!"));
        Assert.Equal(1, CountErrors("Nobody could be asked to confirm: again?"));
        Step(1, 2);
        Assert.False(routine.IsDone);
        Step(1, 2);
        Assert.True(routine.IsDone);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_message_is_answered_by_its_buttons(bool dontDestroy)
    {
        AddLoadingCamera(0);
        List<string> answers = [];
        using var content = new LoadingBundle();
        SceneObject panel =
            CommonHelper.ShowMsgPanel("Go?", () => answers.Add("yes"), () => answers.Add("no"), dontDestroy)!;
        Assert.Equal("Go?", panel.Transform.Find("msgText")!.GetComponent<Text>()!.Value);
        Press(panel, "cancelBtn");
        Assert.Equal(!dontDestroy, panel == null);

        panel = CommonHelper.ShowMsgPanel("Go!", () => answers.Add("yes"))!;
        Assert.False(panel.Transform.Find("btnPanel/cancelBtn")!.SceneObject.ActiveSelf);
        Press(panel, "sureBtn");
        Assert.Equal(["no", "yes"], answers);
    }

    [Fact]
    public void Who_asks_waits_for_the_answer()
    {
        AddLoadingCamera(0);
        using var content = new LoadingBundle();
        var asker = new SceneObject("asker").AddComponent<Behaviour>();
        Routine routine = asker.StartRoutine(CommonHelper.WaitForConfirm("again?"));
        Step(3);
        Assert.False(routine.IsDone);
        Press(SceneObject.Find("msgPanel")!, "sureBtn");
        Step();
        Assert.True(routine.IsDone);
    }

    [Fact]
    public void A_question_that_goes_with_its_scene_holds_nobody_up_either()
    {
        AddLoadingCamera(0);
        using var content = new LoadingBundle();
        var asker = new SceneObject("asker").AddComponent<Behaviour>();
        Routine routine = asker.StartRoutine(CommonHelper.WaitForConfirm("again?"));
        EngineObject.Destroy(SceneObject.Find("Canvas"));
        Step();
        Assert.True(routine.IsDone);
    }

    private static void Press(SceneObject panel, string button) =>
        panel.Transform.Find("btnPanel/" + button)!.GetComponent<Button>()!.OnPointerClick(new PointerEvent());

    [Fact]
    public void A_mask_covers_the_screen_and_hears_a_click()
    {
        AddLoadingCamera(0);
        int clicks = 0;
        SceneObject mask = CommonHelper.ShowClickableMask(() => clicks++)!;
        mask.GetComponent<Button>()!.OnPointerClick(new PointerEvent());
        Assert.Equal(1, clicks);
        Assert.Equal(new Vector2(1136, 640), ((RectTransform)mask.Transform).Rect.Size);
    }

    [Fact]
    public void Pictures_of_the_loading_screen_cover_its_background()
    {
        AddRect("bg", 1200, 640, AddLoadingCamera(0).Transform);
        RectTransform picture = AddRect("picture", 400, 100);
        CommonHelper.SetSameRateScreenBg(picture);
        Assert.Equal(new Vector2(2560, 640), picture.Rect.Size);
        CommonHelper.SetAssemblyLengthAdaptScreen(picture);
        Assert.Equal(new Vector2(1200, 640), picture.Rect.Size);
        CommonHelper.SetSizeFitScreen(picture);
        Assert.Equal(new Vector2(1136, 640), picture.Rect.Size);
    }

    [Fact]
    public void A_property_is_copied_when_both_materials_have_it()
    {
        Material from = new(Shader.Find("Engine/Lit")), to = new(Shader.Find("Engine/Transparent"));
        from.Set("_RimWidth", 7f);
        from.Set("_Cutoff", 0.1f);
        CommonHelper.CopyMaterialProperty(to, from, "_RimWidth", CommonHelper.ShaderPropertyType.Float);
        CommonHelper.CopyMaterialProperty(to, from, "_Cutoff", CommonHelper.ShaderPropertyType.Float);
        Assert.Equal(7, to.GetFloat("_RimWidth"));
        Assert.NotEqual(0.1f, to.GetFloat("_Cutoff"));
    }
}

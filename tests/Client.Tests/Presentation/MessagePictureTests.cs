using Engine;
using Kestrun.Tests.Components;
using Kestrun.UI;

namespace Kestrun.Tests.Presentation;

public sealed class MessagePictureTests : PictureTest
{
    private const int WIDTH = 480, HEIGHT = 160;

    protected override HostOptions Options => base.Options with { Window = true, Width = 1136, Height = 640 };

    [WindowFact]
    public void Messages_show_links_and_pictures_among_words_of_all_languages()
    {
        Open("resources_prefab*", "resources_shader*", "resources_fonts*", "resources_ui*", "scene_valley");
        OpenValley();
        SceneObject canvas = new("canvas", typeof(Canvas), typeof(CanvasScaler));
        Transform window = ResourceHelper.LoadGoInstance("UI/Windows/valley.prefab")!.Transform;
        window.SetParent(canvas.Transform, keepWorld: false);
        Transform messages = window.Find("messages/lines")!;
        messages.Find("pictures")!.GetComponent<KxSpriteGraphic>()!.spriteAsset = new SpriteAsset("UI/Skin/icons.png");
        messages.GetComponent<KxLinkText>()!.Value = """
            <color=#A9CDF4>Wren:</color> Look what the old ram had on its horns!
            <quad name=skybell size=18 width=1 /> 天铃 ×2，<quadA name=feather size=18 width=1 data=feather/> 一根红隼的羽毛。
            <color=#A9CDF4>小米：</color>谁有<a color=#E0B15A data=item:12>月牙长矛</a>？山谷的大门前见，风筝已经准备好了，我们一起飞上山脊吧！
            """;
        Step(3);
        Color32[] picture = Screen.ReadPixels();
        Pictures.Compare("messages", WIDTH, HEIGHT,
            [.. Enumerable.Range(0, WIDTH * HEIGHT).Select(i => picture[i / WIDTH * Screen.Width + i % WIDTH])]);
    }
}

/*
 * Loads the message window over the valley scene, fills it with text that mixes colours, links and
 * images, and compares the lower left part of the rendered screen with the picture named
 * "messages".
 */
using Engine;
using Kestrun.Tests.Components;
using Kestrun.UI;

namespace Kestrun.Tests.Presentation;

public sealed class MessagePictureTests : PictureTest
{
    // The lower left part of the screen, which contains the messages.
    private const int MESSAGES_WIDTH = 480;
    private const int MESSAGES_HEIGHT = 160;

    /// <summary>
    /// The screen must be at least as large as the compared area, because ReadMessagesArea copies
    /// 480 pixels from each of the first 160 rows.
    /// </summary>
    protected override HostOptions Options => base.Options with { Window = true, Width = 1136, Height = 640 };

    [WindowFact]
    public void Messages_show_links_and_images_between_words_of_several_languages()
    {
        OpenBundles("resources_prefab*", "resources_shader*", "resources_fonts*", "resources_ui*", "scene_valley");
        LoadValley();
        SceneObject canvas = new("canvas", typeof(Canvas), typeof(CanvasScaler));
        Transform window = ResourceHelper.LoadGoInstance("UI/Windows/valley.prefab")!.Transform;
        window.SetParent(canvas.Transform, keepWorld: false);
        Transform messages = window.Find("messages/lines")!;
        messages.Find("pictures")!.GetComponent<KxSpriteGraphic>()!.spriteAsset = new SpriteAsset("UI/Skin/icons.png");

        // The raw string drops the indentation of its closing quotes, so no line begins with
        // spaces.
        messages.GetComponent<KxLinkText>()!.Value = """
            <color=#A9CDF4>Wren:</color> Look what the old ram had on its horns!
            <quad name=skybell size=18 width=1 /> 天铃 ×2，<quadA name=feather size=18 width=1 data=feather/> 一根红隼的羽毛。
            <color=#A9CDF4>小米：</color>谁有<a color=#E0B15A data=item:12>月牙长矛</a>？山谷的大门前见，风筝已经准备好了，我们一起飞上山脊吧！
            """;
        Step(3);

        Pictures.Compare("messages", MESSAGES_WIDTH, MESSAGES_HEIGHT, ReadMessagesArea());
    }

    private static Color32[] ReadMessagesArea()
    {
        Color32[] screen = Screen.ReadPixels();
        var area = new Color32[MESSAGES_WIDTH * MESSAGES_HEIGHT];
        // Rows have different lengths in the two arrays: at a screen width of 1136, row 2 is
        // copied from index 2272 to index 960.
        for (int y = 0; y < MESSAGES_HEIGHT; y++)
            screen.AsSpan(y * Screen.Width, MESSAGES_WIDTH).CopyTo(area.AsSpan(y * MESSAGES_WIDTH));
        return area;
    }
}

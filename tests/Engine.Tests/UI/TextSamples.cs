/*
 * Fills a canvas with text for a picture comparison: a column of growing sizes, a line of tags,
 * and two panels below for wrapping and alignment. Build keeps a running y, and the helpers place
 * each element by its distance from the parent's upper left corner. Moving or resizing anything
 * changes the picture.
 */
namespace Engine.Tests.UI;

/// <summary>Latin and Chinese text in different sizes, with tags, line breaks and all alignments.</summary>
internal static class TextSamples
{
    public static void Build(Font font)
    {
        var canvas = new SceneObject("Canvas", typeof(Canvas), typeof(CanvasScaler));
        AddElement<Image>(canvas, 0, 0, 1136, 640).Color = Skin.Night;
        int y = 16;
        foreach (int size in (int[])[16, 18, 20, 24, 28, 36, 48])
        {
            AddText(canvas, font, 24, y, 1088, size * 1.3f, size, $"{size} 云端之上的山谷 The valley above the clouds");
            // The step exceeds the row's height of 1.3 times the size, so rows don't overlap: size
            // 16 is 20.8 high and moves y by 21 + 4. After size 48, y is 297.
            y += (int)(size * 1.35f) + 4;
        }
        AddText(canvas, font, 24, y, 1088, 32, 20, "<b>粗体 Bold</b>  <i>斜体 Italic</i>  <color=#E0B15A>金色 Gold</color>  "
            + "<size=28>大字 Large</size>  <b><i>Both</i></b>  1 < 2 & <3  AVATAR To Wa");
        // With y at 297, the panels reach from 353 to 593, within the background's 640.
        SceneObject box = AddPanel(canvas, 24, y + 56, 528, 240);
        AddText(box, font, 16, 12, 496, 216, 18, "云海之上的凯斯特伦高地，梯田层层叠叠，落叶松林环绕着有城墙的集镇。（风筝与旗帜）在风中飘扬——“你好，旅行者！”"
            + "\nA walled market town, larch woods, kites and banners in the wind: "
            + "lines end between words, and a hyphen-ated one may end there.");
        box = AddPanel(canvas, 584, y + 56, 528, 240);
        // All labels share one area, so only their alignment keeps them apart.
        foreach (TextAlign align in Enum.GetValues<TextAlign>())
            AddText(box, font, 16, 12, 496, 216, 18, $"对齐\n{align}").Align = align;
    }

    private static SceneObject AddPanel(SceneObject canvas, float x, float y, float width, float height)
    {
        Image panel = AddElement<Image>(canvas, x, y, width, height);
        panel.Color = Skin.Ink;
        return panel.SceneObject;
    }

    private static Text AddText(SceneObject parent, Font font, float x, float y, float width, float height, int size,
        string value)
    {
        Text text = AddElement<Text>(parent, x, y, width, height);
        text.Value = value;
        text.Font = font;
        text.FontSize = size;
        text.Color = Skin.Parchment;
        return text;
    }

    private static T AddElement<T>(SceneObject parent, float x, float y, float width, float height) where T : Component
    {
        var element = new SceneObject(typeof(T).Name, typeof(RectTransform));
        var rect = (RectTransform)element.Transform;
        rect.SetParent(parent.Transform, keepWorld: false);
        // With anchors and pivot at the upper left, y must be negated below for callers to count
        // downwards.
        rect.AnchorMin = rect.AnchorMax = rect.Pivot = new Vector2(0, 1);
        rect.AnchoredPosition = new Vector2(x, -y);
        rect.SizeDelta = new Vector2(width, height);
        return element.AddComponent<T>();
    }
}

/*
 * Builds a complete scene in its constructor: a canvas, an event system, a background and the
 * windows for settings, chat and pack. AddWindow makes the frame that they share, and AddSettings,
 * AddChat and AddPack fill it. They rely on small helpers that create an element below a parent
 * and return its component for further changes. Positions count from the upper left corner of the
 * parent, and elements created later lie above their earlier siblings, so the order of the calls
 * matters. Sprites and fonts come from a single skin.
 */
namespace Engine.Tests.UI;

/// <summary>
/// Three windows that use all controls and look like those of the game. Tests compare them with a stored image.
/// </summary>
internal sealed class Showcase
{
    /// <summary>
    /// Is created before the body of the constructor runs, so the helpers can already use it there.
    /// </summary>
    private readonly Skin mSkin = new();

    public Showcase()
    {
        var canvas = new SceneObject("Canvas", typeof(Canvas), typeof(CanvasScaler));
        new SceneObject("EventSystem").AddComponent<EventSystem>();
        // The background comes first, so it lies behind the windows.
        AddStretched<Image>(canvas.Transform).Color = Skin.Night;
        // The windows are 352 wide with gaps of 16: they start at 24, 392 and 760, and the last
        // ends at 1112. In a design area 1136 wide, this leaves 24 on both sides.
        AddSettings(AddWindow(canvas, 24, "设置", "Settings"));
        AddChat(AddWindow(canvas, 392, "聊天", "Chat"));
        AddPack(AddWindow(canvas, 760, "背包", "Pack"));
    }

    /// <summary>
    /// AddChat sets this and Messages, so both are available once the constructor has returned.
    /// </summary>
    public InputField Field { get; private set; } = null!;
    public ScrollView Messages { get; private set; } = null!;

    /// <summary>Creates an element that fills its parent, except for a margin.</summary>
    private static T AddStretched<T>(Transform parent, float margin = 0) where T : Component
    {
        // The position and size of zero don't matter, because the anchors and offsets below
        // determine the rectangle.
        T part = AddElement<T>(parent, 0, 0, 0, 0);
        var rect = (RectTransform)part.Transform;
        rect.AnchorMin = Vector2.Zero;
        rect.AnchorMax = Vector2.One;
        rect.OffsetMin = new Vector2(margin);
        // The upper right offset is negative to point inwards, so the margin is the same on all
        // four sides.
        rect.OffsetMax = new Vector2(-margin);
        return part;
    }

    /// <summary>Creates an element. Its position is the distance from the upper left corner of the parent.</summary>
    private static T AddElement<T>(Transform parent, float x, float y, float width, float height) where T : Component
    {
        var element = new SceneObject(typeof(T).Name, typeof(RectTransform));
        var rect = (RectTransform)element.Transform;
        rect.SetParent(parent, keepWorld: false);
        rect.AnchorMin = rect.AnchorMax = rect.Pivot = new Vector2(0, 1);
        // The y axis points up, but callers count downwards from the top; a distance of 24
        // therefore becomes -24.
        rect.AnchoredPosition = new Vector2(x, -y);
        rect.SizeDelta = new Vector2(width, height);
        // If T is RectTransform, this returns the one that the element already has.
        return element.GetOrAdd<T>();
    }

    private Image AddImage(Transform parent, float x, float y, float width, float height, string sprite)
    {
        Image image = AddElement<Image>(parent, x, y, width, height);
        image.Sprite = mSkin[sprite];
        // The same sprites are used at very different sizes. Slicing stretches the middle and
        // keeps the corners in shape.
        image.Kind = ImageKind.Sliced;
        return image;
    }

    private Text AddText(Transform parent, float x, float y, float width, float height, string value, int size = 18,
        TextAlign align = TextAlign.MiddleLeft)
    {
        Text text = AddElement<Text>(parent, x, y, width, height);
        text.Value = value;
        text.FontSize = size;
        text.Align = align;
        text.Color = Skin.Parchment;
        text.Font = mSkin.TextFont;
        // The pointer passes through texts to what lies below them, so a label never takes a click
        // itself.
        text.RaycastTarget = false;
        return text;
    }

    private Transform AddWindow(SceneObject canvas, float x, string chineseTitle, string englishTitle)
    {
        Transform window = AddElement<RectTransform>(canvas.Transform, x, 24, 352, 592);
        // The shadow must come before the panel to lie behind it. It sticks out by 24 on the left
        // and right, by 20 at the top, and by 644 - 20 - 592 = 32 at the bottom.
        AddImage(window, -24, -20, 400, 644, "shadow");
        AddImage(window, 0, 0, 352, 592, "panel");
        AddText(window, 24, 16, 60, 40, chineseTitle, size: 26);
        // AddText sets the font for normal text, which the English title replaces.
        AddText(window, 88, 16, 200, 40, englishTitle, size: 26).Font = mSkin.TitleFont;
        AddImage(window, 304, 20, 32, 32, "close").SceneObject.AddComponent<Button>();
        AddImage(window, 24, 56, 304, 8, "divider");
        return window;
    }

    private Button AddButton(Transform parent, float x, float y, float width, string label, string look)
    {
        Image image = AddImage(parent, x, y, width, 44, look);
        Text text = AddText(image.Transform, 0, -1, width, 44, label, 18, TextAlign.MiddleCenter);
        // Gold buttons are bright, so they need dark, bold text instead of the parchment colour
        // from AddText.
        if (look == "gold")
        {
            text.Color = Skin.Ink;
            text.Style = FontStyle.Bold;
        }
        Button button = image.SceneObject.AddComponent<Button>();
        // The look is also the start of the sprite names: "gold" leads to "gold_over",
        // "gold_pressed" and "gold_disabled". A new look needs all four sprites in the skin.
        button.HoverSprite = mSkin[look + "_over"];
        button.PressedSprite = mSkin[look + "_pressed"];
        button.DisabledSprite = mSkin[look + "_disabled"];
        // The states differ by their sprites. White keeps the button from tinting them as well.
        button.HoverColor = button.PressedColor = button.DisabledColor = Color.White;
        return button;
    }

    private void AddSettings(Transform window)
    {
        string[] sounds = ["音乐 Music", "音效 Effects", "语音 Voices"];
        for (int i = 0; i < sounds.Length; i++)
        {
            AddText(window, 24, 76 + i * 40, 120, 32, sounds[i]);
            // The sliders show the values 0.8, 0.5 and 0.2.
            AddSlider(window, 152, 76 + i * 40, 176, 0.8f - i * 0.3f);
        }
        AddText(window, 24, 204, 304, 28, "画质 Quality", 16).Color = Skin.Gold;
        // Three choices share 304 - 2 · 8 = 288, so each is 96 wide, which is also the width that
        // AddChoice gives to its label.
        RowLayout row = AddElement<RowLayout>(window, 24, 236, 304, 36);
        row.Spacing = 8;
        row.ExpandChildren = true;
        string[] choices = ["低 Low", "中 Fair", "高 Best"];
        for (int i = 0; i < choices.Length; i++)
            AddChoice(row, choices[i], isOn: i == 1);

        AddCheckBox(window, 24, 296, "显示名字 Show names", isOn: true);
        AddCheckBox(window, 24, 336, "全屏 Full screen", isOn: false);
        // This check box and the button below are disabled, so the window shows that state as
        // well.
        AddCheckBox(window, 24, 376, "垂直同步 Wait for the screen", isOn: true).Interactable = false;
        AddButton(window, 24, 468, 304, "恢复默认 Restore defaults", "quiet").Interactable = false;
        AddButton(window, 24, 524, 144, "取消 Cancel", "quiet");
        AddButton(window, 184, 524, 144, "保存 Save", "gold");
    }

    private void AddSlider(Transform parent, float x, float y, float width, float value)
    {
        Slider slider = AddElement<Slider>(parent, x, y, width, 32);
        // The track is 8 high and starts at 12, which centres it in the slider's height of 32.
        Transform track = AddImage(slider.Transform, 0, 12, width, 8, "slider_track").Transform;
        // The fill is created before the handle, so the handle lies on top of it.
        Image fill = AddStretched<Image>(track), handle = AddElement<Image>(track, 0, 0, 28, 20);
        fill.Sprite = mSkin["slider_fill"];
        fill.Kind = ImageKind.Sliced;
        handle.Sprite = mSkin["slider_knob"];
        // With the pivot in the middle and anchors at opposite corners of the track, the size is
        // added to that of the track. The knob is 8 + 20 = 28 high and sticks out by 10 above and
        // below.
        handle.Rect.Pivot = new Vector2(0.5f);
        handle.Rect.AnchorMin = Vector2.Zero;
        handle.Rect.AnchorMax = Vector2.One;
        handle.Rect.AnchoredPosition = Vector2.Zero;
        slider.Fill = fill.Rect;
        slider.Handle = handle.Rect;
        // The knob, not the track, shows whether the slider is hovered or pressed.
        slider.TargetGraphic = handle;
        slider.Value = value;
    }

    private void AddChoice(RowLayout row, string label, bool isOn)
    {
        Image image = AddImage(row.Transform, 0, 0, 10, 36, "row");
        // Equal shares make the choices equally wide; the width of 10 above is only a start value.
        image.SceneObject.AddComponent<LayoutElement>().FlexibleWidth = 1;
        Image mark = AddStretched<Image>(image.Transform);
        mark.Sprite = mSkin["row_chosen"];
        mark.Kind = ImageKind.Sliced;
        Text text = AddText(image.Transform, 0, 0, 96, 36, label, 16, TextAlign.MiddleCenter);
        // Stretches the label over the choice, so it follows the width that the row assigns.
        text.Rect.AnchorMin = Vector2.Zero;
        text.Rect.AnchorMax = Vector2.One;
        text.Rect.OffsetMin = Vector2.Zero;
        text.Rect.OffsetMax = Vector2.Zero;
        Toggle toggle = image.SceneObject.AddComponent<Toggle>();
        // All choices of a row use the row's object as their group, which makes them alternatives
        // to each other.
        toggle.Group = row.SceneObject;
        toggle.Checkmark = mark;
        toggle.IsOn = isOn;
    }

    private Toggle AddCheckBox(Transform parent, float x, float y, string label, bool isOn)
    {
        // The box is 28 high in a line of 32, so it starts 2 lower to be centred.
        Image box = AddImage(parent, x, y + 2, 28, 28, "toggle_off");
        // The mark has the size of the box and covers it completely while the toggle is on.
        Image mark = AddImage(box.Transform, 0, 0, 28, 28, "toggle_on");
        // The label is a child of the box, so -2 cancels the shift of the box. Since texts let the
        // pointer through, only the box itself reacts to a click.
        AddText(box.Transform, 40, -2, 270, 32, label);
        Toggle toggle = box.SceneObject.AddComponent<Toggle>();
        toggle.Checkmark = mark;
        toggle.IsOn = isOn;
        return toggle;
    }

    private void AddChat(Transform window)
    {
        Image view = AddImage(window, 24, 76, 304, 432, "inset");
        // The port is the visible part of the list, 304 - 20 = 284 wide and 432 - 20 = 412 high.
        // Its mask hides messages that are scrolled out of it.
        RectTransform port = AddStretched<RectTransform>(view.Transform, margin: 10);
        port.SceneObject.AddComponent<Mask>();
        // The list is 12 narrower than the port, which keeps the text away from the scroll bar.
        // FitHeight replaces the height of 10 with that of the messages.
        ColumnLayout list = AddElement<ColumnLayout>(port, 0, 0, 272, 10);
        list.FitHeight = true;
        list.ExpandChildren = true;
        list.Spacing = 10;
        // The messages mix Chinese and Latin text, colours, bold and italic, and differ in length,
        // so that line breaks are tested with all of these.
        string[] lines =
        [
            "<color=#E0B15A>系统</color> 欢迎来到凯斯特伦高地！",
            "<color=#8CC6E7>Linnea</color> Has anyone seen my kestrel? It flew off towards the terraces.",
            "<color=#8CC6E7>风之子</color> 在集镇的城墙上，它正看着商人的面包（很认真地看着）。",
            "<color=#8CC6E7>Oskar</color> I'd watch that bread too. <b>Three silver</b> for a loaf!",
            "<color=#E0B15A>系统</color> 获得 <color=#6FA04E>[翠叶长矛]</color> ×1",
            "<color=#8CC6E7>Linnea</color> <i>Got it back.</i> Thanks, 风之子.",
            "<color=#8CC6E7>风之子</color> 别客气。今晚有人一起去风车那边吗？听说那里的符文还没有人读懂。",
            "<color=#8CC6E7>Oskar</color> Count me in. Rope, lamp, and the last of my soup.",
            "<color=#D64545>山谷里出现了暴风！请尽快回到城墙之内。</color>",
        ];
        // The column sets the real size: its own width, and the height that the wrapped text
        // needs.
        foreach (string line in lines)
            AddText(list.Transform, 0, 0, 10, 10, line, 18, TextAlign.UpperLeft);
        // The bar belongs to the view and not to the port, so it is neither masked nor scrolled.
        // Its height of 412 equals that of the port.
        ScrollBar bar = AddElement<ScrollBar>(view.Transform, 292, 10, 6, 412);
        Image track = AddStretched<Image>(bar.Transform), handle = AddStretched<Image>(bar.Transform);
        track.Sprite = mSkin["scroll_track"];
        track.Kind = ImageKind.Sliced;
        handle.Sprite = mSkin["scroll_thumb"];
        handle.Kind = ImageKind.Sliced;
        bar.Handle = handle.Rect;
        bar.TargetGraphic = handle;
        Messages = view.SceneObject.AddComponent<ScrollView>();
        Messages.Content = list.Rect;
        Messages.Viewport = port;
        Messages.VerticalBar = bar;

        Image field = AddImage(window, 24, 524, 208, 44, "field_focus");
        Field = field.SceneObject.AddComponent<InputField>();
        // The text view starts empty and leaves a margin of 14 on both sides: 208 - 2 · 14 = 180.
        Field.TextView = AddText(field.Transform, 14, 0, 180, 44, "");
        AddButton(window, 244, 524, 84, "发送", "gold");
    }

    private void AddPack(Transform window)
    {
        // The values match the labels: 842 / 1200 is about 0.7, and 310 / 400 is 0.775.
        AddBar(window, 76, "生命 842 / 1200", 0.7f, Skin.Danger);
        AddBar(window, 108, "法力 310 / 400", 0.775f, Skin.Mana);
        // Four cells fit into a row: 4 · 70 + 3 · 8 = 304. Twelve slots make three rows with a
        // height of 226, which end at 378, above the description at 400.
        GridLayout grid = AddElement<GridLayout>(window, 24, 152, 304, 10);
        grid.CellSize = new Vector2(70, 70);
        grid.Spacing = new Vector2(8, 8);
        grid.FitHeight = true;
        string[] icons = ["settings", "picture", "person", "sound", "check"];
        Color[] colors = [Skin.Leaf, Skin.Terracotta, Skin.Sky, Skin.Gold, Skin.Mana, Skin.Danger];
        const int SLOTS = 12, ITEMS = 9;
        for (int i = 0; i < SLOTS; i++)
        {
            Image slot = AddImage(grid.Transform, 0, 0, 70, 70, "slot");
            // The last three slots stay empty.
            if (i >= ITEMS)
                continue;
            // Five icons and six colours are repeated independently, so no two of the nine items
            // look the same.
            Image icon = AddImage(slot.Transform, 15, 10, 40, 40, icons[i % icons.Length]);
            icon.Color = colors[i % colors.Length];
            // Applies to the items 1, 4 and 7, with 0.25, 0.55 and 0.85 of the time remaining. The
            // shade is added between icon and number, so it darkens the icon but not the number.
            if (i % 3 == 1)
                AddCoolDown(slot.Transform, 0.15f + i * 0.1f);
            // The numbers run from 1 to 65, so there are some with one digit and some with two.
            AddText(slot.Transform, 8, 44, 56, 22, $"{i * i + 1}", 16, TextAlign.LowerRight).Style = FontStyle.Bold;
        }
        string description = "<b>翠叶长矛</b> <color=#6FA04E>优秀</color>\n攻击 +24    速度 <color=#6FA04E>+6%</color>\n"
            + "<size=16><i>Cut from a larch that lightning struck twice.</i></size>";
        AddText(window, 24, 400, 304, 100, description, 18, TextAlign.UpperLeft);
        AddText(window, 24, 524, 150, 44, "<color=#E0B15A>12 480</color> 金币", 18).BestFit = true;
        AddButton(window, 184, 524, 144, "整理 Sort", "gold");
    }

    private void AddBar(Transform parent, float y, string label, float value, Color color)
    {
        Image frame = AddImage(parent, 24, y, 304, 24, "progress_frame");
        // The margin keeps the fill inside the frame, with a height of 24 - 2 · 4 = 16.
        RectTransform inside = AddStretched<RectTransform>(frame.Transform, margin: 4);
        Image fill = AddStretched<Image>(inside);
        fill.Sprite = mSkin["progress_fill"];
        fill.Kind = ImageKind.Sliced;
        fill.Color = color;
        // A slider without a handle that can't be used serves as a progress bar.
        Slider bar = frame.SceneObject.AddComponent<Slider>();
        bar.Fill = fill.Rect;
        bar.Value = value;
        bar.Interactable = false;
        // The bar is always disabled, so any other colour would tint it permanently.
        bar.DisabledColor = Color.White;
        // Is added last to lie above the fill.
        AddText(frame.Transform, 0, 0, 304, 24, label, 16, TextAlign.MiddleCenter);
    }

    /// <summary>Covers a part of a slot, as the game does while a skill can't be used again yet.</summary>
    private static void AddCoolDown(Transform slot, float remaining)
    {
        // A margin of 4 on all sides leaves the border of the slot visible: 70 - 2 · 4 = 62.
        Image shade = AddElement<Image>(slot, 4, 4, 62, 62);
        shade.Kind = ImageKind.Filled;
        shade.FillMethod = FillMethod.Radial360;
        // The shade covers this fraction of a full turn, for example a quarter of the slot for
        // 0.25.
        shade.FillAmount = remaining;
        shade.FillReversed = true;
        // Changes the opacity of a copy, so the icon shows through and Skin.Ink stays as it is.
        shade.Color = Skin.Ink with { A = 0.7f };
    }
}

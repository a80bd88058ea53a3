using Xunit;

namespace Engine.Tests.UI;

public sealed class ControlTests : InterfaceTest
{
    /// <summary>The middle of the scroll bar on the right of a list.</summary>
    private const int SCROLL_BAR_X = 205;

    /// <summary>What the handlers of the controls' events have written down, in order.</summary>
    private readonly List<string> mEvents = [];

    /// <summary>Creates an image with a control.</summary>
    private T AddControl<T>(float x, float y, float width, float height) where T : Component =>
        AddElement<Image>(x, y, width, height).SceneObject.AddComponent<T>();

    [Fact]
    public void A_button_has_another_colour_while_it_is_pressed_hovered_or_disabled()
    {
        Button button = AddControl<Button>(0, 0, 100, 100);
        Graphic image = button.GetComponent<Image>()!;

        // The colour needs a few frames to change.
        PressMouse(50, 50);
        Step(5);
        Assert.Equal(button.PressedColor, image.Tint);
        ReleaseMouse();
        Step(5);
        Assert.Equal(button.HoverColor, image.Tint);

        Canvas.SceneObject.AddComponent<CanvasGroup>().Interactable = false;
        Step(5);
        Assert.Equal(button.DisabledColor, image.Tint);
    }

    [Fact]
    public void A_button_can_be_clicked_only_while_it_is_interactable()
    {
        Button button = AddControl<Button>(0, 0, 100, 100);
        button.Clicked += () => mEvents.Add("clicked");
        var group = Canvas.SceneObject.AddComponent<CanvasGroup>();

        group.Interactable = false;
        Click(50, 50);
        Assert.Empty(mEvents);

        group.Interactable = true;
        Click(50, 50);
        Assert.Equal(["clicked"], mEvents);
    }

    [Fact]
    public void A_button_is_not_clicked_if_the_player_releases_the_mouse_somewhere_else()
    {
        Button button = AddControl<Button>(0, 0, 100, 100);
        button.Clicked += () => mEvents.Add("clicked");

        PressMouse(50, 50);
        MoveMouse(300, 300);
        ReleaseMouse();

        Assert.Empty(mEvents);
    }

    [Fact]
    public void Only_one_toggle_of_a_group_is_on()
    {
        Toggle first = AddControl<Toggle>(0, 0, 50, 50), second = AddControl<Toggle>(100, 0, 50, 50);
        first.Group = second.Group = Canvas.SceneObject;
        first.Changed += isOn => mEvents.Add(isOn ? "first on" : "first off");
        second.Changed += isOn => mEvents.Add(isOn ? "second on" : "second off");

        Click(20, 20);
        Click(120, 20);
        // A click on the toggle that is already on changes nothing.
        Click(120, 20);

        Assert.Equal(["first on", "first off", "second on"], mEvents);
    }

    [Fact]
    public void A_slider_follows_the_pointer_in_whole_numbers()
    {
        const float START = 100, LENGTH = 200;
        Slider slider = AddControl<Slider>(START, 0, LENGTH, 20);
        RectTransform fill = AddElement<RectTransform>(0, 0, 0, 0, slider);
        RectTransform handle = AddElement<RectTransform>(0, 0, 20, 20, slider);
        handle.Pivot = new Vector2(0.5f, 0.5f);
        slider.Max = 10;
        slider.WholeNumbers = true;
        slider.Fill = fill;
        slider.Handle = handle;
        slider.Changed += value => mEvents.Add($"{value}");

        // With a maximum of 10, this is the value 3.05, which is rounded to 3.
        PressMouse(START + LENGTH * 0.305f, 10);
        Assert.Equal(0.3f, fill.AnchorMax.X);
        // Only the position along the slider counts.
        MoveMouse(START + LENGTH * 0.675f, 400);
        MoveMouse(START + LENGTH * 4, 10);
        ReleaseMouse();
        Assert.Equal(["3", "7", "10"], mEvents);
        Assert.Equal(START + LENGTH, handle.Position.X);

        slider.Max = 4;
        Assert.Equal(4, slider.Value);
    }

    /// <summary>The height of the scroll view that <see cref="AddList"/> creates, and the height of its content.</summary>
    private const float VIEW_HEIGHT = 200, CONTENT_HEIGHT = 1000;
    /// <summary>
    /// The height of the content's upper edge above the lower edge of the view, while the view shows the start of the list.
    /// </summary>
    private const float CONTENT_Y_AT_START = VIEW_HEIGHT;

    /// <summary>Adds a scroll view in the lower left corner. Its content has a button at the top.</summary>
    private ScrollView AddList()
    {
        ScrollView view = AddControl<ScrollView>(0, 0, 200, VIEW_HEIGHT);
        RectTransform content = AddElement<RectTransform>(0, 0, 200, CONTENT_HEIGHT, view);
        content.Pivot = new Vector2(0, 1);
        content.LocalPosition = new Vector3(0, CONTENT_Y_AT_START, 0);
        Button row = AddElement<Image>(0, 900, 200, 100, content).SceneObject.AddComponent<Button>();
        row.Clicked += () => mEvents.Add("clicked");
        view.Content = content;
        Step();
        return view;
    }

    [Fact]
    public void A_list_glides_on_after_a_drag()
    {
        ScrollView view = AddList();
        RectTransform content = view.Content!;
        // The position is 1 at the start of the list, and 0 at its end.
        Assert.Equal(1, view.Position.Y);

        PressMouse(100, 150);
        MoveMouse(100, 170);
        MoveMouse(100, 190);
        float heightAtRelease = content.LocalPosition.Y;
        ReleaseMouse();
        // The drag began on a button, but doesn't click it.
        Assert.Empty(mEvents);
        Step(3);
        Assert.True(content.LocalPosition.Y > heightAtRelease + 10);
        Step(300);
        Assert.InRange(view.Position.Y, 0, 0.99f);
    }

    [Fact]
    public void A_list_that_was_pulled_beyond_its_edge_springs_back()
    {
        ScrollView view = AddList();
        RectTransform content = view.Content!;

        // Pull the upper edge of the content down by 50 pixels. It follows, but not as far as the pointer.
        PressMouse(100, 150);
        MoveMouse(100, 100);
        Step(5);
        Assert.InRange(content.LocalPosition.Y, CONTENT_Y_AT_START - 40, CONTENT_Y_AT_START - 10);

        ReleaseMouse();
        Step(60);
        Assert.Equal(CONTENT_Y_AT_START, content.LocalPosition.Y);
    }

    [Fact]
    public void The_wheel_moves_a_list_and_its_scroll_bar_until_the_end()
    {
        ScrollView view = AddList();
        ScrollBar bar = AddScrollBar(view);

        // To show what is farther down, the content moves up.
        MoveMouse(100, 100);
        Input.Simulate.Wheel(new Vector2(0, -1));
        Step(60);
        Assert.Equal(CONTENT_Y_AT_START + view.WheelStep, view.Content!.LocalPosition.Y, 0.01f);
        Assert.Equal(VIEW_HEIGHT / CONTENT_HEIGHT, bar.Size, 0.001f);
        Assert.Equal(view.Position.Y, bar.Value, 0.001f);

        // This is more than enough to reach the end of the list, where the position is 0.
        for (int i = 0; i < 50; i++)
            Input.Simulate.Wheel(new Vector2(0, -1));
        Step(60);
        Assert.Equal(0, view.Position.Y);
    }

    [Fact]
    public void A_scroll_bar_moves_its_list_and_is_hidden_if_the_whole_list_is_visible()
    {
        ScrollView view = AddList();
        ScrollBar bar = AddScrollBar(view);
        view.Position = Vector2.Zero;
        Step();

        // The list is at its end, so the handle covers the lowest 40 pixels of the bar. Drag its middle to the middle of the bar.
        PressMouse(SCROLL_BAR_X, 20);
        MoveMouse(SCROLL_BAR_X, VIEW_HEIGHT / 2);
        Assert.Equal(0.5f, view.Position.Y, 0.01f);
        ReleaseMouse();

        // The whole content fits into the view now, so the view shows its start.
        view.Content!.SetSize(new Vector2(200, VIEW_HEIGHT - 50));
        Step(60);
        Assert.False(bar.SceneObject.ActiveSelf);
        Assert.Equal(CONTENT_Y_AT_START, view.Content.LocalPosition.Y);
    }

    [Fact]
    public void The_right_mouse_button_does_not_move_a_scroll_bar()
    {
        const int RIGHT_BUTTON = 1;
        ScrollView view = AddList();
        AddScrollBar(view);
        view.Position = Vector2.Zero;
        Step();

        MoveMouse(SCROLL_BAR_X, VIEW_HEIGHT / 2);
        Input.Simulate.Button(RIGHT_BUTTON, down: true);
        Step();
        MoveMouse(SCROLL_BAR_X, VIEW_HEIGHT);

        Assert.Equal(0, view.Position.Y);
    }

    /// <summary>Adds a vertical scroll bar on the right of a list.</summary>
    private ScrollBar AddScrollBar(ScrollView view)
    {
        const int WIDTH = 10;
        ScrollBar bar = AddControl<ScrollBar>(SCROLL_BAR_X - WIDTH / 2, 0, WIDTH, VIEW_HEIGHT);
        bar.Handle = AddElement<RectTransform>(0, 0, 0, 0, bar);
        view.VerticalBar = bar;
        return bar;
    }

    [Fact]
    public void Backspace_deletes_a_character_or_with_control_a_word()
    {
        InputField field = AddField(0);
        Click(100, 15);
        Assert.True(field.IsFocused);

        TypeText("你好 world");
        PressKey(Key.Backspace, Key.LeftControl);
        Assert.Equal("你好 ", field.Value);

        // The last character is a surrogate pair.
        TypeText("世界🦅");
        PressKey(Key.Backspace);
        Assert.Equal("你好 世界", field.Value);

        // While Backspace is held, it deletes one character after the other.
        Input.Simulate.Press(Key.Backspace, down: true);
        Step(30);
        Input.Simulate.Press(Key.Backspace, down: false);
        Step();
        Assert.Equal("", field.Value);
    }

    [Fact]
    public void Selected_text_can_be_cut_and_pasted()
    {
        InputField field = AddField(0);
        field.Focus();
        TypeText("你好 世界");

        // Cut the last two characters, and paste them at the start.
        PressKey(Key.Left, Key.LeftShift);
        PressKey(Key.Left, Key.LeftShift);
        PressKey(Key.X, Key.LeftControl);
        PressKey(Key.Home);
        PressKey(Key.V, Key.LeftControl);
        Assert.Equal("世界你好 ", field.Value);
    }

    [Fact]
    public void Enter_submits_the_text_that_was_typed_before_it()
    {
        InputField field = AddField(0);
        field.Changed += text => mEvents.Add($"changed: {text}");
        field.Submitted += text => mEvents.Add($"submitted: {text}");
        field.Focus();

        TypeText("hello ");
        PressKey(Key.Enter);
        Assert.Equal(["changed: hello ", "submitted: hello "], mEvents);

        // On a slow computer, text and Enter can arrive in the same frame. The text is then entered first.
        Input.Simulate.Type("all");
        PressKey(Key.Enter);
        Assert.Contains("submitted: hello all", mEvents);
    }

    [Theory]
    [InlineData(InputKind.Standard, 4, "ab\ncd🦅", "ab c")] // A line break becomes a space.
    [InlineData(InputKind.Standard, 3, "ab🦅", "ab")] // The last character consists of two code units.
    [InlineData(InputKind.Integer, 0, "1-2x-3.4", "1234")]
    [InlineData(InputKind.Decimal, 0, "-1.5.2", "-1.52")]
    public void A_text_field_leaves_out_characters_that_its_kind_or_limit_excludes(
        InputKind kind, int characterLimit, string typed, string expected)
    {
        InputField field = AddField(0);
        field.Kind = kind;
        field.CharacterLimit = characterLimit;
        field.Focus();

        TypeText(typed);

        Assert.Equal(expected, field.Value);
    }

    [Fact]
    public void A_password_is_hidden_and_can_not_be_copied()
    {
        InputField field = AddField(0);
        field.Kind = InputKind.Password;
        field.Focus();
        TypeText("secret");
        Assert.Equal("••••••", field.TextView!.Value);

        Clipboard.Text = "before";
        PressKey(Key.A, Key.LeftControl);
        PressKey(Key.C, Key.LeftControl);
        Assert.Equal("before", Clipboard.Text);
    }

    [Fact]
    public void Clicks_place_the_caret_or_select_a_word()
    {
        InputField field = AddField(0);
        field.Value = "one two three";
        Step();
        float startOfTwo = field.TextView!.Generator.Carets["one ".Length].X;

        Click(startOfTwo, 15);
        TypeText("X");
        Assert.Equal("one Xtwo three", field.Value);

        // A double click selects the word, so the typed text replaces it.
        Click(startOfTwo + 20, 15);
        Click(startOfTwo + 20, 15);
        TypeText("2");
        Assert.Equal("one 2 three", field.Value);
    }

    [Fact]
    public void Tab_selects_the_next_field_and_escape_none()
    {
        InputField first = AddField(0), second = AddField(100);
        first.Focus();
        TypeText("old");
        PressKey(Key.Tab);
        Assert.True(second.IsFocused);
        TypeText("next");

        // On a slow computer, text can arrive in the same frame as Tab. It belongs into the field that Tab selects, and
        // replaces its text, which is selected.
        Input.Simulate.Press(Key.Tab, down: true);
        TypeText("3 ");
        Step();
        Assert.Equal("3 ", first.Value);
        Assert.Equal("next", second.Value);

        Input.Simulate.Press(Key.Tab, down: false);
        PressKey(Key.Escape);
        Assert.False(first.IsFocused);
        Assert.False(second.IsFocused);
    }

    [Fact]
    public void A_key_that_was_held_before_the_field_was_selected_types_nothing()
    {
        InputField field = AddField(0);
        Input.Simulate.Press(Key.W, down: true);
        Step(2);
        field.Focus();
        TypeText("www");
        Assert.Equal("", field.Value);

        Input.Simulate.Press(Key.W, down: false);
        TypeText("x");
        Assert.Equal("x", field.Value);
    }

    /// <summary>
    /// In slow frames, many key events arrive at once. Plays random sequences of keys in fast and in slow frames and
    /// compares the results.
    /// </summary>
    [Fact]
    public void Slow_frames_do_not_change_what_the_player_writes()
    {
        const int SEQUENCES = 1000, LENGTH = 12;
        const float FAST = 0.01f, SLOW = 0.5f;
        (Key Key, Key Modifier)[] editingKeys =
        [
            (Key.Backspace, Key.None), (Key.Left, Key.None), (Key.Right, Key.None), (Key.Left, Key.LeftShift),
            (Key.A, Key.LeftControl), (Key.C, Key.LeftControl), (Key.X, Key.LeftControl), (Key.V, Key.LeftControl),
        ];
        Key[] letters = [Key.I, Key.J, Key.K, Key.L];
        InputField field = AddField(0);

        for (int seed = 0; seed < SEQUENCES; seed++)
        {
            string inFastFrames = WriteRandomText(seed, FAST);
            string inSlowFrames = WriteRandomText(seed, SLOW);
            Assert.True(inFastFrames == inSlowFrames, $"seed {seed}: \"{inFastFrames}\" became \"{inSlowFrames}\"");
        }

        // Returns the text of the field and that of the clipboard.
        string WriteRandomText(int seed, float frameSeconds)
        {
            var random = new Random(seed);
            field.Value = "Tamsin";
            Clipboard.Text = "Bryn";
            field.Focus();
            Step();
            for (int i = 0; i < LENGTH; i++)
            {
                int choice = random.Next(editingKeys.Length + letters.Length);
                if (choice < editingKeys.Length)
                    PressAndRelease(editingKeys[choice].Key, editingKeys[choice].Modifier, "", frameSeconds);
                else
                    PressLetter(letters[choice - editingKeys.Length], frameSeconds);
            }
            // Process the events that are still waiting.
            for (int i = 0; i < 4 * LENGTH; i++)
                Host.Step(frameSeconds);
            return $"{field.Value} {Clipboard.Text}";
        }

        void PressLetter(Key letter, float frameSeconds) =>
            PressAndRelease(letter, Key.None, letter.ToString().ToLowerInvariant(), frameSeconds);

        void PressAndRelease(Key key, Key modifier, string text, float frameSeconds)
        {
            SetKey(modifier, isDown: true, frameSeconds);
            SetKey(key, isDown: true, frameSeconds);
            Input.Simulate.Type(text);
            StepIfFast(frameSeconds);
            SetKey(key, isDown: false, frameSeconds);
            SetKey(modifier, isDown: false, frameSeconds);
        }

        void SetKey(Key key, bool isDown, float frameSeconds)
        {
            if (key != Key.None)
                Input.Simulate.Press(key, isDown);
            StepIfFast(frameSeconds);
        }

        // In fast frames there is a frame between two events. In slow frames, all events are waiting at once.
        void StepIfFast(float frameSeconds)
        {
            if (frameSeconds == FAST)
                Host.Step(frameSeconds);
        }
    }

    [Fact]
    public void A_long_line_scrolls_so_that_the_caret_is_visible()
    {
        InputField field = AddField(0);
        field.Focus();
        TypeText(new string('m', 60));

        // The caret is behind the last letter, and the field shows it near its right edge. The text's own coordinates don't
        // include the scrolling.
        Text view = field.TextView!;
        float caret = view.Generator.Carets[^1].X + view.ScrollOffset!.Value.X;
        Assert.InRange(caret, FIELD_WIDTH - MAX_DISTANCE_FROM_EDGE, FIELD_WIDTH);

        PressKey(Key.Home);
        Assert.Equal(0, view.ScrollOffset.Value.X);
    }

    [Fact]
    public void The_caret_stays_visible_when_the_text_view_becomes_narrower()
    {
        const float NARROW_WIDTH = FIELD_WIDTH / 2;
        InputField field = AddField(0);
        field.Focus();
        TypeText(new string('m', 60));
        Text view = field.TextView!;

        view.Rect.SetSize(new(NARROW_WIDTH, 30));
        Step();

        // The text has scrolled so far that the caret, behind its last letter, is near the new right edge.
        float caret = view.Generator.Carets[^1].X + view.ScrollOffset!.Value.X;
        Assert.InRange(caret, NARROW_WIDTH - MAX_DISTANCE_FROM_EDGE, NARROW_WIDTH);
        // The element that draws the caret covers the whole text view, so it must have become narrower, too.
        Assert.Equal(view.Rect.Rect, field.SceneObject.GetInChildren<CaretGraphic>()!.Rect.Rect);
    }

    private const float FIELD_WIDTH = 200;
    /// <summary>The largest distance of a caret that counts as near an edge, in pixels.</summary>
    private const float MAX_DISTANCE_FROM_EDGE = 50;

    private InputField AddField(float y)
    {
        InputField field = AddControl<InputField>(0, y, FIELD_WIDTH, 30);
        Text text = AddElement<Text>(0, 0, FIELD_WIDTH, 30, field);
        text.Rect.Pivot = new Vector2(0, 0.5f);
        text.Align = TextAlign.MiddleLeft;
        text.RaycastTarget = false;
        field.TextView = text;
        Step();
        return field;
    }
}

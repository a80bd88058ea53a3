using Xunit;

namespace Engine.Tests.UI;

public sealed class ControlTests : InterfaceTest
{
    private readonly List<string> mHeard = [];

    private T AddControl<T>(float x, float y, float width, float height) where T : Component =>
        Add<Image>(x, y, width, height).SceneObject.AddComponent<T>();

    [Fact]
    public void A_button_shows_its_state_and_is_clicked_only_while_it_can_be_used()
    {
        Button button = AddControl<Button>(0, 0, 100, 100);
        button.Clicked += () => mHeard.Add("clicked");
        Graphic look = button.GetComponent<Image>()!;
        Press(50, 50);
        Step(5);
        Assert.Equal(button.PressedColor, look.Tint);
        Release();
        Step(5);
        Assert.Equal(button.HoverColor, look.Tint);
        Assert.Equal(["clicked"], mHeard);

        var group = Screen.AddComponent<CanvasGroup>();
        group.Interactable = false;
        Step(5);
        Assert.Equal(button.DisabledColor, look.Tint);
        Click(50, 50);
        group.Interactable = true;
        Press(50, 50);
        MoveTo(300, 300);
        Release();
        Assert.Equal(["clicked"], mHeard);
    }

    [Fact]
    public void Toggles_of_a_group_leave_one_choice()
    {
        Toggle[] toggles = [AddControl<Toggle>(0, 0, 50, 50), AddControl<Toggle>(100, 0, 50, 50)];
        foreach (Toggle toggle in toggles)
        {
            toggle.Group = Screen;
            toggle.Changed += on => mHeard.Add($"{Array.IndexOf(toggles, toggle)} {on}");
        }
        Click(20, 20);
        Click(120, 20);
        Click(120, 20);
        Assert.Equal(["0 True", "0 False", "1 True"], mHeard);
    }

    [Fact]
    public void A_slider_follows_the_pointer_in_whole_steps()
    {
        Slider slider = AddControl<Slider>(100, 0, 200, 20);
        RectTransform fill = Add<RectTransform>(0, 0, 0, 0, slider), handle = Add<RectTransform>(0, 0, 20, 20, slider);
        handle.Pivot = new Vector2(0.5f, 0.5f);
        (slider.Max, slider.WholeNumbers, slider.Fill, slider.Handle) = (10, true, fill, handle);
        slider.Changed += value => mHeard.Add($"{value}");
        Press(161, 10);
        Assert.Equal(0.3f, fill.AnchorMax.X);
        MoveTo(235, 400);
        MoveTo(900, 10);
        Release();
        Assert.Equal(["3", "7", "10"], mHeard);
        Assert.Equal(300, handle.Position.X);
        slider.Max = 4;
        Assert.Equal(4, slider.Value);
    }

    private ScrollView AddList(out RectTransform content, out Button row)
    {
        ScrollView view = AddControl<ScrollView>(0, 0, 200, 200);
        content = Add<RectTransform>(0, 0, 200, 1000, view);
        content.Pivot = new Vector2(0, 1);
        content.LocalPosition = new Vector3(0, 200, 0);
        row = Add<Image>(0, 900, 200, 100, content).SceneObject.AddComponent<Button>();
        row.Clicked += () => mHeard.Add("clicked");
        view.Content = content;
        Step();
        return view;
    }

    [Fact]
    public void A_thrown_list_glides_on_and_springs_back_from_its_edge()
    {
        ScrollView view = AddList(out RectTransform content, out _);
        Assert.Equal(1, view.Position.Y);
        Press(100, 150);
        MoveTo(100, 170);
        MoveTo(100, 190);
        float held = content.LocalPosition.Y;
        Release();
        Assert.Empty(mHeard);
        Step(3);
        Assert.True(content.LocalPosition.Y > held + 10);
        Step(300);
        Assert.InRange(view.Position.Y, 0, 0.99f);

        view.Position = new Vector2(0, 1);
        Press(100, 150);
        MoveTo(100, 100);
        Step(5);
        Assert.InRange(content.LocalPosition.Y, 160, 190);
        Release();
        Step(60);
        Assert.Equal(200, content.LocalPosition.Y);
    }

    [Fact]
    public void The_wheel_and_the_bar_move_a_list_within_its_edges()
    {
        ScrollView view = AddList(out RectTransform content, out _);
        ScrollBar bar = AddControl<ScrollBar>(200, 0, 10, 200);
        bar.Handle = Add<RectTransform>(0, 0, 0, 0, bar);
        view.VerticalBar = bar;
        MoveTo(100, 100);
        Input.Simulate.Wheel(new Vector2(0, -1));
        Step(60);
        Assert.Equal(200 + view.WheelStep, content.LocalPosition.Y, 0.01f);
        Assert.Equal(0.2f, bar.Size, 0.001f);
        Assert.Equal(view.Position.Y, bar.Value, 0.001f);
        for (int i = 0; i < 50; i++)
            Input.Simulate.Wheel(new Vector2(0, -1));
        Step(60);
        Assert.Equal(0, view.Position.Y);

        // The handle is taken at its middle and carried half way up.
        Press(205, 20);
        MoveTo(205, 100);
        Assert.Equal(0.5f, view.Position.Y, 0.01f);
        Release();
        content.SetSize(new Vector2(200, 150));
        Step(60);
        Assert.False(bar.SceneObject.ActiveSelf);
        Assert.Equal(200, content.LocalPosition.Y);
    }

    [Fact]
    public void Fields_take_text_selection_clipboard_and_held_keys()
    {
        InputField field = AddField(0);
        field.Changed += text => mHeard.Add(text);
        field.Submitted += text => mHeard.Add($"{text}!");
        Click(100, 15);
        Assert.True(field.IsFocused);
        Write("你好 world");
        Type(Key.Backspace, Key.LeftControl);
        Write("世界🦅");
        Type(Key.Backspace);
        Assert.Equal("你好 世界", field.Value);
        Type(Key.Left, Key.LeftShift);
        Type(Key.Left, Key.LeftShift);
        Type(Key.X, Key.LeftControl);
        Type(Key.Home);
        Type(Key.V, Key.LeftControl);
        Assert.Equal("世界你好 ", field.Value);
        Type(Key.Enter);
        Assert.Equal("世界你好 !", mHeard[^1]);

        // Between two frames of a slow machine.
        Type(Key.End);
        Input.Simulate.Type("all");
        Type(Key.Enter);
        Assert.Contains("世界你好 all!", mHeard);
        Input.Simulate.Press(Key.Backspace, true);
        Step(30);
        Input.Simulate.Press(Key.Backspace, false);
        Step();
        Assert.Equal("", field.Value);
    }

    [Theory]
    [InlineData(InputKind.Standard, 4, "ab\ncd🦅", "ab c")]
    [InlineData(InputKind.Standard, 3, "ab🦅", "ab")]
    [InlineData(InputKind.Integer, 0, "1-2x-3.4", "1234")]
    [InlineData(InputKind.Decimal, 0, "-1.5.2", "-1.52")]
    public void Fields_refuse_what_does_not_belong_in_them(InputKind kind, int limit, string typed, string value)
    {
        InputField field = AddField(0);
        (field.Kind, field.CharacterLimit) = (kind, limit);
        field.Focus();
        Write(typed);
        Assert.Equal(value, field.Value);
    }

    [Fact]
    public void A_password_is_neither_seen_nor_copied()
    {
        InputField field = AddField(0);
        field.Kind = InputKind.Password;
        field.Focus();
        Write("secret");
        Assert.Equal("••••••", field.TextView!.Value);
        Clipboard.Text = "before";
        Type(Key.A, Key.LeftControl);
        Type(Key.C, Key.LeftControl);
        Assert.Equal("before", Clipboard.Text);
    }

    [Fact]
    public void Pressing_places_the_caret_and_tab_goes_to_the_next_field()
    {
        InputField first = AddField(0), second = AddField(100);
        first.Value = "one two three";
        Step();
        float x = first.TextView!.Generator.Carets[4].X;
        Click(x, 15);
        Write("X");
        Assert.Equal("one Xtwo three", first.Value);
        Click(x + 20, 15);
        Click(x + 20, 15);
        Write("2");
        Assert.Equal("one 2 three", first.Value);
        Type(Key.Tab);
        Assert.True(second.IsFocused);
        Write("next");
        // Between two frames of a slow machine.
        Input.Simulate.Press(Key.Tab, true);
        Write("3 ");
        Step();
        Assert.Equal(("3 ", "next"), (first.Value, second.Value));
        Input.Simulate.Press(Key.Tab, false);
        Type(Key.Escape);
        Assert.False(first.IsFocused || second.IsFocused);
    }

    [Fact]
    public void A_key_that_was_held_before_types_nothing()
    {
        InputField field = AddField(0);
        Input.Simulate.Press(Key.W, true);
        Step();
        Step();
        field.Focus();
        Write("www");
        Assert.Equal("", field.Value);
        Input.Simulate.Press(Key.W, false);
        Write("x");
        Assert.Equal("x", field.Value);
    }

    /// <summary>Whatever is pressed: in slow frames many keys come at once.</summary>
    [Fact]
    public void Text_ends_alike_in_slow_frames_and_in_fast_ones()
    {
        const int STORIES = 1000, LENGTH = 12;
        InputField field = AddField(0);
        for (int seed = 0; seed < STORIES; seed++)
        {
            var dice = new Random(seed);
            int[] presses = [.. Enumerable.Range(0, LENGTH).Select(_ => dice.Next(12))];
            Assert.Equal((seed, Write(presses, isSlow: false)), (seed, Write(presses, isSlow: true)));
        }

        string Write(int[] presses, bool isSlow)
        {
            field.Value = "Tamsin";
            Clipboard.Text = "Bryn";
            field.Focus();
            Step();
            foreach (int press in presses)
                Press(press, isSlow);
            for (int i = 0; i < 4 * LENGTH; i++)
                Host.Step(isSlow ? 0.5f : 0.01f);
            return $"{field.Value} {Clipboard.Text}";
        }

        void Press(int press, bool isSlow)
        {
            (Key key, Key held, string text) = press switch
            {
                0 => (Key.Backspace, Key.None, ""),
                1 => (Key.Left, Key.None, ""),
                2 => (Key.Right, Key.None, ""),
                3 => (Key.Left, Key.LeftShift, ""),
                4 => (Key.A, Key.LeftControl, ""),
                5 => (Key.C, Key.LeftControl, ""),
                6 => (Key.X, Key.LeftControl, ""),
                7 => (Key.V, Key.LeftControl, ""),
                _ => (Key.A + press, Key.None, $"{(char)('a' + press)}"),
            };
            foreach (Action happens in (Action[])
            [
                () => Hold(held, true), () => Hold(key, true), () => Input.Simulate.Type(text),
                () => Hold(key, false), () => Hold(held, false),
            ])
            {
                happens();
                if (!isSlow)
                    Host.Step(0.01f);
            }
        }

        static void Hold(Key key, bool isDown)
        {
            if (key != Key.None)
                Input.Simulate.Press(key, isDown);
        }
    }

    [Fact]
    public void A_long_line_scrolls_with_its_caret()
    {
        InputField field = AddField(0);
        field.Focus();
        Write(new string('m', 60));
        float end = field.TextView!.Generator.Carets[^1].X + field.TextView.ScrollOffset!.Value.X;
        Assert.InRange(end, 150, 200);
        Type(Key.Home);
        Assert.Equal(0, field.TextView.ScrollOffset.Value.X);
    }

    private InputField AddField(float y)
    {
        InputField field = AddControl<InputField>(0, y, 200, 30);
        Text text = Add<Text>(0, 0, 200, 30, field);
        text.Rect.Pivot = new Vector2(0, 0.5f);
        text.Align = TextAlign.MiddleLeft;
        text.RaycastTarget = false;
        field.TextView = text;
        Step();
        return field;
    }
}

using Xunit;

namespace Engine.Tests.UI;

public sealed class GuiTests : WorldTest
{
    /// <summary>
    /// The middles of the panel's controls, in pixels from the upper edge of the screen. The panel begins at 10, and
    /// each control has a height of 20 and a gap of 4 below it.
    /// </summary>
    private const float TOGGLE_Y = 20, BUTTON_Y = 44, TOOLBAR_Y = 68, TEXT_FIELD_Y = 92, HIDDEN_BUTTON_Y = 330;
    /// <summary>The left edge of all controls is at 10, so this is near the left edge.</summary>
    private const float LEFT = 20;

    private readonly Panel mPanel = new SceneObject("panel").AddComponent<Panel>();

    [Fact]
    public void Controls_react_to_clicks_on_them()
    {
        Click(LEFT, TOGGLE_Y);
        Assert.True(mPanel.IsOpen);

        Click(LEFT, BUTTON_Y);
        Assert.Equal(1, mPanel.ClickCount);

        // The toolbar takes the rest of the row, up to 310. So the last of its three pages is there.
        Click(290, TOOLBAR_Y);
        Assert.Equal(2, mPanel.Page);

        // The button's column has a width of 100.
        Click(290, BUTTON_Y);
        Assert.Equal(1, mPanel.ClickCount);

        // This button is below the lower edge of its group.
        Click(LEFT, HIDDEN_BUTTON_Y);
        Assert.False(mPanel.WasHiddenButtonClicked);
    }

    [Fact]
    public void Releasing_the_mouse_on_another_control_is_not_a_click()
    {
        MoveMouse(LEFT, TOGGLE_Y);
        Input.Simulate.Button(0, down: true);
        Step();
        MoveMouse(LEFT, BUTTON_Y);
        Input.Simulate.Button(0, down: false);
        Step();

        Assert.False(mPanel.IsOpen);
        Assert.Equal(0, mPanel.ClickCount);
    }

    [Fact]
    public void A_text_field_can_be_edited_and_its_owner_can_reject_a_change()
    {
        // The click selects the old text, so the new one replaces it.
        Click(LEFT, TEXT_FIELD_Y);
        Input.Simulate.Type("25");
        Step();
        Assert.Equal(25, mPanel.Number);

        // The panel rejects everything that isn't a number.
        Input.Simulate.Type("x");
        Step();
        Input.Simulate.Press(Key.Backspace, down: true);
        Step();
        Assert.Equal(2, mPanel.Number);

        // A click on another control ends the editing.
        Click(LEFT, TOGGLE_Y);
        Input.Simulate.Type("7");
        Step();
        Assert.Equal(2, mPanel.Number);
    }

    private void Click(float x, float y)
    {
        MoveMouse(x, y);
        Input.Simulate.Button(0, down: true);
        Input.Simulate.Button(0, down: false);
        Step(2);
    }

    private static void MoveMouse(float x, float y) => Input.Simulate.Mouse(new(x, Screen.Height - y));

    private sealed class Panel : Behaviour
    {
        private static readonly string[] mPages = ["one", "two", "three"];

        public bool IsOpen, WasHiddenButtonClicked;
        public int ClickCount, Page, Number = 3;

        protected internal override void OnGui()
        {
            using (Gui.Group(new(10, 10, 400, 300)))
            {
                IsOpen = Gui.Toggle(IsOpen, "Open");
                using (Gui.Column(100))
                    if (Gui.Button("Count"))
                        ClickCount++;
                using (Gui.Row(300))
                {
                    Gui.Label("Page");
                    Page = Gui.Toolbar(Page, mPages);
                }
                using (Gui.Column(60))
                {
                    string text = Gui.TextField($"{Number}");
                    if (int.TryParse(text, out int number))
                        Number = number;
                }
                using (Gui.Column(60))
                    Gui.Button("tall", height: 210);
                if (Gui.Button("hidden"))
                    WasHiddenButtonClicked = true;
            }
        }
    }
}

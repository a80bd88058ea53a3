using Xunit;

namespace Engine.Tests.UI;

public sealed class GuiTests : WorldTest
{
    private readonly Panel mPanel = new SceneObject("panel").AddComponent<Panel>();

    [Fact]
    public void Controls_answer_to_what_happens_at_their_places()
    {
        Click(20, 20);
        Assert.True(mPanel.IsOpen);
        Click(20, 44);
        Assert.Equal(1, mPanel.Clicks);
        // The toolbar takes what the label leaves of the row.
        Click(290, 68);
        Assert.Equal(2, mPanel.Page);
        Click(290, 44);
        Assert.Equal(1, mPanel.Clicks);
        // It lies outside its group.
        Click(20, 320);
        Assert.False(mPanel.WasHiddenClicked);

        // Down on one and up on another is no click.
        Move(20, 20);
        Input.Simulate.Button(0, true);
        Step();
        Move(20, 44);
        Input.Simulate.Button(0, false);
        Step();
        Assert.Equal((true, 1), (mPanel.IsOpen, mPanel.Clicks));
    }

    [Fact]
    public void A_text_field_is_written_in_and_may_refuse()
    {
        Click(20, 92);
        Input.Simulate.Type("25");
        Step();
        Assert.Equal(25, mPanel.Count);
        Input.Simulate.Type("x");
        Step();
        Input.Simulate.Press(Key.Backspace, true);
        Step();
        Assert.Equal(2, mPanel.Count);

        Click(20, 20);
        Input.Simulate.Type("7");
        Step();
        Assert.Equal(2, mPanel.Count);
    }

    private void Click(float x, float y)
    {
        Move(x, y);
        Input.Simulate.Button(0, true);
        Input.Simulate.Button(0, false);
        Step(2);
    }

    private static void Move(float x, float y) => Input.Simulate.Mouse(new(x, Screen.Height - y));

    private sealed class Panel : Behaviour
    {
        private static readonly string[] mPages = ["one", "two", "three"];

        public bool IsOpen, WasHiddenClicked;
        public int Clicks, Page, Count = 3;

        protected internal override void OnGui()
        {
            using (Gui.Group(new(10, 10, 400, 300)))
            {
                IsOpen = Gui.Toggle(IsOpen, "Open");
                using (Gui.Column(100))
                    Clicks += Gui.Button("Count") ? 1 : 0;
                using (Gui.Row(300))
                {
                    Gui.Label("Page");
                    Page = Gui.Toolbar(Page, mPages);
                }
                using (Gui.Column(60))
                    Count = int.TryParse(Gui.TextField($"{Count}"), out int count) ? count : Count;
                using (Gui.Column(60))
                    Gui.Button("tall", 210);
                WasHiddenClicked |= Gui.Button("hidden");
            }
        }
    }
}

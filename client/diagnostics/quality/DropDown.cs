using Engine;

namespace Kestrun.Test;

/// <summary>
/// A list from which one option can be selected. It opens below its button, and closes after the selection.
/// </summary>
/// <param name="width">The width of the label and the button together.</param>
internal sealed class DropDown(string label, string[] options, float width, float buttonWidth)
{
    private const float HEIGHT = 15, GAP = 4;

    private bool mIsOpen;

    /// <summary>The index of the selected option, or -1.</summary>
    public int SelectedIndex { get; private set; } = -1;

    /// <summary>Draws the list and handles clicks on it.</summary>
    /// <returns>True if another option has been selected.</returns>
    public bool DrawAndCheckChange()
    {
        int before = SelectedIndex;
        using (Gui.Row(width))
        {
            using (Gui.Column(width - buttonWidth - GAP))
                Gui.Label(label);
            using (Gui.Column(buttonWidth))
                DrawList();
        }
        return SelectedIndex != before;
    }

    private void DrawList()
    {
        string selected = SelectedIndex < 0 ? "----" : options[SelectedIndex];
        bool isToggled = Gui.Button(selected, HEIGHT);
        if (isToggled)
            mIsOpen = !mIsOpen;
        if (!mIsOpen)
            return;
        for (int i = 0; i < options.Length; i++)
        {
            bool isClicked = Gui.Button(options[i], HEIGHT);
            if (isClicked)
            {
                mIsOpen = false;
                SelectedIndex = i;
                return;
            }
        }
    }
}

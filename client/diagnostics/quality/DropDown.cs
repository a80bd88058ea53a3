using Engine;

namespace Kestrun.Test;

/// <summary>A list of which one entry is chosen. It is open below its button until then.</summary>
/// <param name="width">Of label and button together.</param>
internal sealed class DropDown(string label, string[] options, float width, float buttonWidth)
{
    private const float HEIGHT = 15, GAP = 4;

    private bool mIsOpen;

    /// <summary>-1 for none.</summary>
    public int Chosen { get; private set; } = -1;

    /// <returns>Another entry has been chosen.</returns>
    public bool Draw()
    {
        int before = Chosen;
        using (Gui.Row(width))
        {
            using (Gui.Column(width - buttonWidth - GAP))
                Gui.Label(label);
            using (Gui.Column(buttonWidth))
                DrawList();
        }
        return Chosen != before;
    }

    private void DrawList()
    {
        if (Gui.Button(Chosen < 0 ? "----" : options[Chosen], HEIGHT))
            mIsOpen = !mIsOpen;
        for (int i = 0; mIsOpen && i < options.Length; i++)
        {
            if (!Gui.Button(options[i], HEIGHT))
                continue;
            mIsOpen = false;
            Chosen = i;
        }
    }
}

using System.Runtime.InteropServices;

namespace Engine;

/// <summary>What the program has to say before it has a window, or instead of one.</summary>
public static class Notice
{
    /// <summary>
    /// In the terminal. On Windows no program with a window has one, so there it is a box, with room for the first paragraph.
    /// </summary>
    public static void Show(TextWriter terminal, string text)
    {
        if (OperatingSystem.IsWindows())
            ShowBox(0, text.ReplaceLineEndings("\n").Split("\n\n")[0], App.Name, 0);
        else
            terminal.WriteLine(text);
    }

    [DllImport("user32", EntryPoint = "MessageBoxW", CharSet = CharSet.Unicode, ExactSpelling = true)]
    private static extern int ShowBox(nint owner, string text, string title, uint kind);
}

using System.Runtime.InteropServices;

namespace Kestrun.Desktop;

/// <summary>What the program has to say before there is a game, or instead of one.</summary>
internal static class Notice
{
    /// <summary>
    /// In the terminal. On Windows no program with a window has one, so there it is a box, with room for the first paragraph.
    /// </summary>
    public static void Show(TextWriter terminal, string text)
    {
        if (OperatingSystem.IsWindows())
            ShowBox(0, text.ReplaceLineEndings("\n").Split("\n\n")[0], Program.TITLE, 0);
        else
            terminal.WriteLine(text);
    }

    [DllImport("user32", EntryPoint = "MessageBoxW", CharSet = CharSet.Unicode, ExactSpelling = true)]
    private static extern int ShowBox(nint owner, string text, string title, uint kind);
}

using System.Reflection;
using Engine.Tests;

namespace Kestrun.Journeys;

/// <summary>The table on the page "From start to game" that tells what holds in each phase of a session.</summary>
internal static class SessionPhases
{
    private static readonly string mPage = Path.Combine(SampleContent.Folder, "../docs/flow.md");

    private static readonly string[][] mRows =
    [
        .. File.ReadAllLines(mPage).SkipWhile(line => !line.Contains("| login window |")).TakeWhile(line => line.StartsWith('|'))
            .Select(line => line.Split('|', StringSplitOptions.TrimEntries)),
    ];

    /// <param name="after">Said besides when something differs.</param>
    public static void AssertIn(string phase, string after = "")
    {
        int column = Array.IndexOf(mRows[0], phase);
        Assert.True(column > 0, $"the page knows no phase \"{phase}\"");
        string[] wrong =
        [
            .. mRows.Skip(2).Select(row => (Name: row[1].Trim('`'), Value: row[column]))
                .Where(row => row.Value != "" && row.Value != (Read(row.Name) ? "yes" : "no"))
                .Select(row => $"{row.Name} isn't \"{row.Value}\""),
        ];
        Assert.True(wrong.Length == 0, $"{string.Join(", ", wrong)} {phase}{after}");
    }

    /// <param name="name">"manager.member", the manager as the context names it.</param>
    private static bool Read(string name)
    {
        string[] parts = name.Split('.');
        object manager = typeof(GlobalContext).GetField(parts[0])!.GetValue(null)!;
        return (bool)manager.GetType().InvokeMember(
            parts[1], BindingFlags.GetProperty | BindingFlags.InvokeMethod, null, manager, null)!;
    }
}

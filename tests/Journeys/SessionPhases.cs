using System.Reflection;
using Engine.Tests;

namespace Kestrun.Journeys;

/// <summary>
/// The table on the page "docs/flow.md" that says which properties of the client's managers are true in each phase of a session. The tests
/// check that the client does what the page says.
/// </summary>
internal static class SessionPhases
{
    private static readonly string mPage = Path.Combine(SampleContent.Folder, "../docs/flow.md");

    /// <summary>The cells of the table. The first row has the names of the phases, and the second one only separates it.</summary>
    private static readonly string[][] mRows =
    [
        .. File.ReadAllLines(mPage).SkipWhile(line => !line.Contains("| login window |")).TakeWhile(line => line.StartsWith('|'))
            .Select(line => line.Split('|', StringSplitOptions.TrimEntries)),
    ];

    /// <summary>Fails if a property has another value than the page gives for a phase.</summary>
    /// <param name="phase">A column of the table: "role window".</param>
    /// <param name="state">The state of the test, for the message of a failure.</param>
    public static void AssertIn(string phase, string state = "")
    {
        int column = Array.IndexOf(mRows[0], phase);
        Assert.True(column > 0, $"the page has no phase \"{phase}\"");
        List<string> wrong = [];
        foreach (string[] row in mRows.Skip(2))
        {
            string name = row[1].Trim('`'), expected = row[column];
            // The page says nothing about this phase.
            if (expected == "")
                continue;
            string actual = GetProperty(name) ? "yes" : "no";
            if (actual != expected)
                wrong.Add($"{name} isn't \"{expected}\"");
        }
        Assert.True(wrong.Count == 0, $"{string.Join(", ", wrong)} {phase}{state}");
    }

    /// <param name="name">"manager.member". The manager is a field of the global context, the member a property or method.</param>
    private static bool GetProperty(string name)
    {
        string[] parts = name.Split('.');
        object manager = typeof(GlobalContext).GetField(parts[0])!.GetValue(null)!;
        return (bool)manager.GetType().InvokeMember(
            parts[1], BindingFlags.GetProperty | BindingFlags.InvokeMethod, null, manager, null)!;
    }
}

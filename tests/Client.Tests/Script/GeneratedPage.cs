namespace Kestrun.Tests.Script;

/// <summary>Checks files of the project whose last part is generated from the code.</summary>
internal static class GeneratedPage
{
    /// <summary>
    /// Fails if the generated part of a file isn't up to date. If the environment variable KESTRUN_ACCEPT_PAGES is 1,
    /// updates the file instead.
    /// </summary>
    /// <param name="name">The file's path, relative to the project's main folder.</param>
    /// <param name="heading">The text before the generated part.</param>
    /// <param name="generated">The expected text after the heading, up to the end of the file.</param>
    public static void Check(string name, string heading, string generated)
    {
        string file = Path.Combine(SampleContent.Folder, "..", name);
        string currentText = File.ReadAllText(file);
        int headingStart = currentText.IndexOf(heading, StringComparison.Ordinal);
        string manualPart = headingStart < 0 ? currentText + "\n" : currentText[..headingStart];
        string expectedText = manualPart + heading + generated;

        if (Environment.GetEnvironmentVariable("KESTRUN_ACCEPT_PAGES") == "1")
            File.WriteAllText(file, expectedText);
        else
            Assert.True(currentText == expectedText, $"{name} is out of date. Run this test with KESTRUN_ACCEPT_PAGES=1 to update it.");
    }
}

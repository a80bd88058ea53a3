namespace Kestrun.Tests.Script;

/// <summary>A file of the project whose end is made from the code.</summary>
internal static class Page
{
    /// <summary>Fails when it isn't as it should be. With KESTRUN_ACCEPT_PAGES=1 it is written anew instead.</summary>
    /// <param name="name">From the project's top on.</param>
    /// <param name="heading">What stands before the made part.</param>
    public static void Check(string name, string heading, string made)
    {
        string file = Path.Combine(SampleContent.Folder, "..", name), old = File.ReadAllText(file);
        int start = old.IndexOf(heading, StringComparison.Ordinal);
        string now = (start < 0 ? old + "\n" : old[..start]) + heading + made;
        if (Environment.GetEnvironmentVariable("KESTRUN_ACCEPT_PAGES") == "1")
            File.WriteAllText(file, now);
        else
            Assert.True(old == now, $"{name} is stale: run this test with KESTRUN_ACCEPT_PAGES=1");
    }
}

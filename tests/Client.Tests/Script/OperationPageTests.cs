namespace Kestrun.Tests.Script;

public sealed class OperationPageTests
{
    /// <summary>With KESTRUN_ACCEPT_PAGES=1 the page is written anew.</summary>
    [Fact]
    public void The_page_lists_what_scripts_can_call()
    {
        (string old, string now) = OperationPage.Read();
        if (Environment.GetEnvironmentVariable("KESTRUN_ACCEPT_PAGES") == "1")
            OperationPage.Write(now);
        else
            Assert.True(old == now, "docs/scripts.md is stale: run this test with KESTRUN_ACCEPT_PAGES=1");
        Assert.DoesNotContain("|  |", now);
    }
}

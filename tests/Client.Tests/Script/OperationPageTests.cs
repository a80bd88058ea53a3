namespace Kestrun.Tests.Script;

public sealed class OperationPageTests
{
    [Fact]
    public void The_page_lists_what_scripts_can_call()
    {
        string operations = OperationPage.Describe();
        Assert.DoesNotContain("|  |", operations);
        Page.Check("docs/scripts.md", "## What scripts can call\n", operations);
    }
}

/*
 * Compares the end of docs/scripts.md with the operations read from the code, where an
 * undocumented operation leaves an empty cell.
 */
namespace Kestrun.Tests.Script;

public sealed class OperationPageTests
{
    [Fact]
    public void The_page_about_scripts_lists_everything_that_they_can_call()
    {
        string operations = OperationPage.Describe();

        // Each operation has a description.
        Assert.DoesNotContain("|  |", operations);
        GeneratedPage.Check("docs/scripts.md", "## What scripts can call\n", operations);
    }
}

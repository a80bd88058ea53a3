namespace Kestrun.Tests;

/// <summary>A busy place, as a server tells of it. The benchmarks tell a longer story.</summary>
public sealed class StoryTests : EventTest
{
    [Fact]
    public void After_a_long_story_the_client_knows_what_the_server_does()
    {
        var story = new Story(7, 20, 20, Server);
        story.Tell(60, Frame);
        // The last ones may still be on their way.
        Frame();
        Frame();
        Assert.Equal(story.GetTruth(), story.GetNews(Scene));
        Assert.Contains("dead", story.GetTruth());
    }

    private void Frame()
    {
        Cast.Step();
        Step();
    }
}

using Engine;

namespace Kestrun.Tests.Components;

/// <summary>
/// The base of tests that compare pictures of the stage. However long the loading takes, no time passes meanwhile: what
/// moves by itself stands at the same place in each run.
/// </summary>
public abstract class PictureTest : StageTest
{
    /// <summary>With a graphics card and without one the edges are the same.</summary>
    protected PictureTest() => Graphics.Samples = 4;

    protected override float FrameTime => 0;

    /// <summary>Threads may still read what somebody wears, or look for the fewer triangles of who is far away.</summary>
    protected void Compare(string picture)
    {
        Until(() => Pictures.IsWindowLike(picture), $"the picture \"{picture}\"");
        Pictures.Compare(picture);
    }
}

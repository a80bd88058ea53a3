using Engine;

namespace Kestrun.Tests.Components;

/// <summary>
/// The base of tests that compare the window with stored images. While such a test waits for something to load, no time
/// passes in the game. So everything that moves has the same position in each run.
/// </summary>
public abstract class PictureTest : StageTest
{
    /// <summary>Sets the number of samples, so that edges look the same with and without a graphics card.</summary>
    protected PictureTest() => Graphics.Samples = 4;

    protected override float FrameTime => 0;

    /// <summary>
    /// Waits until the window shows the stored image. Other threads may still be loading worn parts, or creating simpler
    /// meshes for distant objects.
    /// </summary>
    protected void Compare(string picture)
    {
        Until(() => Pictures.IsWindowLike(picture), $"the picture \"{picture}\"");
        Pictures.Compare(picture);
    }
}

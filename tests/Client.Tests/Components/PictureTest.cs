namespace Kestrun.Tests.Components;

/// <summary>
/// The base of tests that compare pictures of the stage. However long the loading takes, no time passes meanwhile: what
/// moves by itself stands at the same place in each run.
/// </summary>
public abstract class PictureTest : StageTest
{
    protected override float Pace => 0;
}

using System.Numerics;
using Engine;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>A mark two metres before whoever strikes, on ground that rises there.</summary>
public sealed class LiesOnGroundTests : WorldTest
{
    [Theory]
    [InlineData(0)]
    [InlineData(25)]
    public void It_lies_where_the_ground_is_and_leans_as_that_does_wherever_the_effect_plays_next(float slope)
    {
        GameLayers.Define();
        var ground = new SceneObject("ground") { Layer = Layers.IndexOf("GroundNormal") };
        ground.AddComponent<BoxCollider>().Size = new(40, 0.02f, 40);
        ground.Transform.EulerAngles = new(-slope, 0, 0);
        Transform effect = new SceneObject("effect").Transform, mark = new SceneObject("mark").Transform;
        mark.SetParent(effect, keepWorld: false);
        mark.LocalPosition = 2 * Vector3.UnitZ;
        mark.SceneObject.AddComponent<LiesOnGround>();
        float rise = MathF.Tan(float.DegreesToRadians(slope));
        foreach (float place in (float[])[0, 3])
        {
            effect.Position = new(0, place * rise, place);
            Step(2);
            Assert.Equal((place + 2) * rise, mark.Position.Y, 0.05f);
            Assert.Equal(place + 2, mark.Position.Z, 0.01f);
            Assert.Equal(0, Vector3.Distance(ground.Transform.Up, mark.Up), 0.01f);
            Assert.Equal(0, Vector3.Distance(ground.Transform.Forward, mark.Forward), 0.01f);
        }
    }
}

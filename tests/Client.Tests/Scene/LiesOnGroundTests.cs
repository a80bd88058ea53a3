/*
 * Tilts a thin box as the ground, hangs a mark under an effect that is never rotated, and compares
 * the mark's position and axes with the slope's geometry after each of two moves.
 */
using System.Numerics;
using Engine;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>Tests <see cref="LiesOnGround"/> with a warning mark two metres in front of an effect's origin.</summary>
public sealed class LiesOnGroundTests : WorldTest
{
    private const float MARK_DISTANCE = 2;

    [Theory]
    [InlineData(0)]
    [InlineData(25)]
    public void A_mark_lies_on_the_ground_and_follows_its_slope_after_each_move_of_the_effect(float slopeInDegrees)
    {
        GameLayers.Define();
        var ground = new SceneObject("ground") { Layer = Layers.IndexOf("GroundNormal") };
        ground.AddComponent<BoxCollider>().Size = new(40, 0.02f, 40);
        // A negative angle about X raises the ground towards positive Z, so the rise per metre
        // below is positive.
        ground.Transform.EulerAngles = new(-slopeInDegrees, 0, 0);
        float risePerMetre = MathF.Tan(float.DegreesToRadians(slopeInDegrees));

        Transform effect = new SceneObject("effect").Transform;
        Transform mark = new SceneObject("mark").Transform;
        mark.SetParent(effect, keepWorld: false);
        mark.LocalPosition = MARK_DISTANCE * Vector3.UnitZ;
        mark.SceneObject.AddComponent<LiesOnGround>();

        foreach (float effectZ in (float[])[0, 3])
        {
            // The effect's origin stays on the slope. At 25 degrees and Z = 3 it is 1.40 m high,
            // while the mark at Z = 5 must reach 2.33 m.
            effect.Position = new(0, effectZ * risePerMetre, effectZ);
            Step(2);

            float markZ = effectZ + MARK_DISTANCE;
            // The tolerance covers the box's half thickness of 0.01 m, which the expected height
            // leaves out.
            Assert.Equal(markZ * risePerMetre, mark.Position.Y, 0.05f);
            Assert.Equal(markZ, mark.Position.Z, 0.01f);
            Assert.Equal(0, Vector3.Distance(ground.Transform.Up, mark.Up), 0.01f);
            Assert.Equal(0, Vector3.Distance(ground.Transform.Forward, mark.Forward), 0.01f);
        }
    }
}

using Xunit;

namespace Engine.Tests.Maths;

public sealed class AngleTests
{
    private static readonly Vector3 mRight = Vector3.UnitX, mUp = Vector3.UnitY, mAhead = Vector3.UnitZ;

    /// <summary>A left-handed world: x to the right, y up, z ahead.</summary>
    [Fact]
    public void Angles_turn_about_z_then_x_then_y()
    {
        AssertSame(mRight, Vector3.Transform(mAhead, Angles.ToRotation(new(0, 90, 0))));
        AssertSame(-mUp, Vector3.Transform(mAhead, Angles.ToRotation(new(90, 0, 0))));
        Quaternion all = Angles.ToRotation(new(20, 30, 40));
        AssertSame(Turn(Turn(Turn(mRight, new(0, 0, 40)), new(20, 0, 0)), new(0, 30, 0)), Vector3.Transform(mRight, all));
        AssertSame(new(20, 30, 40), Angles.FromRotation(all), 1e-3f);
        // The second of two factors turns first.
        AssertSame(Turn(Turn(mAhead, new(0, 90, 0)), new(0, 0, 90)),
            Vector3.Transform(mAhead, Angles.ToRotation(new(0, 0, 90)) * Angles.ToRotation(new(0, 90, 0))));

        static Vector3 Turn(Vector3 vector, Vector3 degrees) => Vector3.Transform(vector, Angles.ToRotation(degrees));
    }

    [Fact]
    public void A_look_needs_no_sound_direction()
    {
        foreach (Vector3 way in new[] { mRight, -mAhead, mUp, -mUp, new(0, 1e-4f, 1e-4f), new(3, -2, 5) })
            AssertSame(Vector3.Normalize(way), Vector3.Transform(mAhead, Angles.LookRotation(way, mUp)));
        Assert.Equal(Quaternion.Identity, Angles.LookRotation(Vector3.Zero, mUp));
    }

    [Fact]
    public void Angles_between_directions_and_rotations()
    {
        Assert.Equal(90, Angles.GetAngle(mRight * 3, mUp), 1e-3f);
        Assert.Equal(180, Angles.GetAngle(mRight, -mRight));
        Assert.Equal(0, Angles.GetAngle(mRight, Vector3.Zero));
        Quaternion turned = Angles.ToRotation(new(0, 60, 0));
        Assert.Equal(60, Angles.GetAngle(Quaternion.Identity, turned), 1e-3f);
        Assert.Equal(60, Angles.GetAngle(-turned, Quaternion.Identity), 1e-3f);
        Assert.Equal(0, Angles.GetAngle(turned, turned));
        Assert.Equal(30, Angles.GetAngle(Quaternion.Identity, Angles.Interpolate(Quaternion.Identity, -turned, 0.5f)), 1e-2f);
        Assert.Equal(0, Angles.GetAngle(turned, Angles.Interpolate(Quaternion.Identity, turned, 7)));
    }

    [Fact]
    public void What_hardly_has_a_length_has_no_direction()
    {
        Assert.Equal(mRight, Vectors.NormalizeOrZero(mRight * 0.001f));
        Assert.Equal(Vector3.Zero, Vectors.NormalizeOrZero(mRight * 0.00001f));
        Assert.True(Vectors.AreClose(mUp, mUp * 1.000005f));
        Assert.False(Vectors.AreClose(mUp, mUp * 1.00002f));
    }

    private static void AssertSame(Vector3 expected, Vector3 found, float tolerance = 1e-5f) =>
        Assert.True(Vector3.Distance(expected, found) < tolerance, $"{found} instead of {expected}");
}

/*
 * Checks the engine's angle and vector helpers against results that can be worked out by hand.
 * Rotations are mostly observed by what they do to a vector: Rotate turns Euler angles in degrees
 * into a quaternion and applies it to a vector, and AssertClose compares the result by distance.
 * This pins down the signs and the order of the rotations without depending on the components of a
 * quaternion. Single numbers are compared directly, partly with a tolerance for rounding.
 */
using Xunit;

namespace Engine.Tests.Maths;

/// <summary>The engine's coordinates are left-handed: x points to the right, y up, and z forward.</summary>
public sealed class AngleTests
{
    private static readonly Vector3 mRight = Vector3.UnitX, mUp = Vector3.UnitY, mForward = Vector3.UnitZ;

    [Fact]
    public void Positive_angles_turn_forward_to_the_right_and_down()
    {
        AssertClose(mRight, Rotate(mForward, new(0, 90, 0)));
        AssertClose(-mUp, Rotate(mForward, new(90, 0, 0)));
    }

    [Fact]
    public void Euler_angles_are_applied_around_z_first_then_x_then_y()
    {
        // Three different angles, none of them zero, make a wrong order or a swapped axis visible
        // in the result.
        var angles = new Vector3(20, 30, 40);

        Vector3 expected = Rotate(mRight, new(0, 0, angles.Z));
        expected = Rotate(expected, new(angles.X, 0, 0));
        expected = Rotate(expected, new(0, angles.Y, 0));
        AssertClose(expected, Rotate(mRight, angles));

        AssertClose(angles, Angles.FromRotation(Angles.ToRotation(angles)), tolerance: 1e-3f);
    }

    [Fact]
    public void The_right_factor_of_a_product_of_rotations_is_applied_first()
    {
        // The order matters here: with the z rotation first, forward would stay as it is and then
        // end at the right.
        Vector3 first = new(0, 90, 0), second = new(0, 0, 90);

        Quaternion product = Angles.ToRotation(second) * Angles.ToRotation(first);

        AssertClose(Rotate(Rotate(mForward, first), second), Vector3.Transform(mForward, product));
    }

    [Fact]
    public void A_look_rotation_turns_forward_into_any_direction_even_straight_up_or_down()
    {
        // Up and down are parallel to the given up vector, so their cross product with it is zero
        // and gives no sideways axis.
        foreach (Vector3 direction in new[] { mRight, -mForward, mUp, -mUp, new(0, 1e-4f, 1e-4f), new(3, -2, 5) })
            AssertClose(Vector3.Normalize(direction), Vector3.Transform(mForward, Angles.LookRotation(direction, mUp)));

        Assert.Equal(Quaternion.Identity, Angles.LookRotation(Vector3.Zero, mUp));
    }

    [Fact]
    public void The_angle_between_two_directions_does_not_depend_on_their_lengths()
    {
        Assert.Equal(90, Angles.GetAngle(mRight * 3, mUp), 1e-3f);
        Assert.Equal(180, Angles.GetAngle(mRight, -mRight));
        Assert.Equal(0, Angles.GetAngle(mRight, Vector3.Zero));
    }

    /// <summary>A quaternion and its negative are the same rotation.</summary>
    [Fact]
    public void The_angle_between_two_rotations_is_the_same_for_a_negative_quaternion()
    {
        Quaternion turned = Angles.ToRotation(new(0, 60, 0));

        Assert.Equal(60, Angles.GetAngle(Quaternion.Identity, turned), 1e-3f);
        // The dot product with the identity is cos 150° = -0.87 here. Without regard to the sign,
        // the angle would be 300 degrees.
        Assert.Equal(60, Angles.GetAngle(-turned, Quaternion.Identity), 1e-3f);
        Assert.Equal(0, Angles.GetAngle(turned, turned));
    }

    [Fact]
    public void An_interpolated_rotation_takes_the_shorter_path_and_stops_at_the_end()
    {
        Quaternion turned = Angles.ToRotation(new(0, 60, 0));

        // The long way round would be 300 degrees, with its middle at 150.
        Quaternion halfway = Angles.Interpolate(Quaternion.Identity, -turned, 0.5f);
        Assert.Equal(30, Angles.GetAngle(Quaternion.Identity, halfway), 1e-2f);

        Quaternion beyondEnd = Angles.Interpolate(Quaternion.Identity, turned, 7);
        Assert.Equal(0, Angles.GetAngle(turned, beyondEnd));
    }

    [Fact]
    public void Normalizing_a_vector_with_almost_no_length_returns_zero()
    {
        Assert.Equal(mRight, Vectors.NormalizeOrZero(mRight * 0.001f));
        Assert.Equal(Vector3.Zero, Vectors.NormalizeOrZero(mRight * 0.00001f));
    }

    [Fact]
    public void Positions_are_close_only_if_they_differ_by_less_than_a_hundredth_of_a_millimetre()
    {
        Assert.True(Vectors.AreClose(mUp, mUp * 1.000005f));
        Assert.False(Vectors.AreClose(mUp, mUp * 1.00002f));
    }

    private static Vector3 Rotate(Vector3 vector, Vector3 degrees) => Vector3.Transform(vector, Angles.ToRotation(degrees));

    /// <summary>
    /// A NaN in either vector also fails, since its comparison is false.
    /// </summary>
    private static void AssertClose(Vector3 expected, Vector3 actual, float tolerance = 1e-5f) =>
        Assert.True(Vector3.Distance(expected, actual) < tolerance, $"{actual} instead of {expected}");
}

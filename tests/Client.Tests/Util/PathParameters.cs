using System.Numerics;
using Newtonsoft.Json.Linq;

namespace Kestrun.Tests.Util;

/// <summary>Creates the JSON arrays with the parameters of each type of path.</summary>
internal static class PathParameters
{
    /// <param name="duration">0 for a path without an end.</param>
    public static JArray Linear(float speedX = 0, float speedZ = 0, float accelerationZ = 0, float duration = 0) =>
        new(speedX, speedZ, 0, accelerationZ, duration);

    /// <summary>A throw with this distance as x and z, and this height as y.</summary>
    public static JArray Parabola(Vector3 distanceAndHeight, float gravity) => new(ToArray(distanceAndHeight), gravity);

    public static JArray ParabolaWithSpeed(Vector3 speed, float gravity) => new(ToArray(speed), gravity, true);

    public static JArray TargetParabola(float height, float gravity) => new(height, gravity);

    public static JArray PowerParabola(float height, float duration, float exponent, float forwardSpeed) =>
        new(height, duration, exponent, forwardSpeed);

    /// <param name="crossingDistance">The distance between two crossings of the middle line.</param>
    public static JArray Curve(float speed, float crossingDistance, float width) => new(speed, 0, crossingDistance, width);

    public static JArray Follow(float speed, float degreesPerMetre) => new(speed, 0, degreesPerMetre);

    /// <param name="maxSpeed">0 for no limit.</param>
    public static JArray LootFollow(float speed, float stopDistance, float maxSpeed) =>
        new(speed, 0, 0, stopDistance, maxSpeed);

    public static JArray Bounce(Vector3 speed, float gravity, float upwardFactor, float forwardFactor, float minUpwardSpeed) =>
        new(ToArray(speed), gravity, upwardFactor, forwardFactor, minUpwardSpeed);

    /// <summary>
    /// A whirlwind with the radius 2 that turns by 360 degrees in each second, and halves the speed in each second on
    /// the ground.
    /// </summary>
    public static JArray Whirlwind(float riseHeight, float upSpeed, float downSpeed, float hoverTime) =>
        new(new JArray(360, 1, 2), new JArray(riseHeight, 5), new JArray(upSpeed, downSpeed, hoverTime), new JArray(0.5f));

    private static JArray ToArray(Vector3 vector) => new(vector.X, vector.Y, vector.Z);
}

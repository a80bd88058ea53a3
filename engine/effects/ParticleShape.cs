namespace Engine;

/// <summary>
/// The area in which particles start, and the directions in which they fly. Cones and circles face along the forward
/// axis.
/// </summary>
public enum ParticleShape { Point, Sphere, Hemisphere, Cone, Circle, Box }

internal static class ParticleShapes
{
    /// <summary>Returns a random start position and direction, in the system's local space.</summary>
    /// <param name="angle">The angle between a cone's axis and its side, in degrees.</param>
    /// <param name="size">The size of a box. Other shapes ignore it.</param>
    public static (Vector3 Position, Vector3 Direction) GetRandomStart(
        ParticleShape shape, float radius, float angle, Vector3 size, ref SeededRandom random)
    {
        switch (shape)
        {
            case ParticleShape.Sphere or ParticleShape.Hemisphere:
                Vector3 direction = random.NextDirection();
                if (shape == ParticleShape.Hemisphere)
                    direction.Z = Math.Abs(direction.Z);
                // The cube root spreads the particles evenly over the volume, instead of crowding them in the centre.
                float distance = radius * MathF.Cbrt(random.NextFloat());
                return (direction * distance, direction);
            case ParticleShape.Cone:
                // Particles that start near the rim fly outwards at the widest angle.
                Vector2 coneStart = random.NextPointInDisc();
                float slope = MathF.Tan(Math.Clamp(angle, 0, 89) * (MathF.PI / 180));
                return (new(coneStart * radius, 0), Vector3.Normalize(new(coneStart * slope, 1)));
            case ParticleShape.Circle:
                Vector2 circleStart = random.NextPointInDisc();
                Vector2 outwards = circleStart == default ? Vector2.UnitX : Vector2.Normalize(circleStart);
                return (new(circleStart * radius, 0), new(outwards, 0));
            case ParticleShape.Box:
                var inBox = new Vector3(random.NextFloat() - 0.5f, random.NextFloat() - 0.5f, random.NextFloat() - 0.5f);
                return (inBox * size, Vector3.UnitZ);
            default:
                return (default, Vector3.UnitZ);
        }
    }
}

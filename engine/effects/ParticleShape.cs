namespace Engine;

/// <summary>Where particles begin, and where they fly. Cones and circles open along the forward axis.</summary>
public enum ParticleShape { Point, Sphere, Hemisphere, Cone, Circle, Box }

internal static class ParticleShapes
{
    /// <summary>A place and a direction in the system's own space.</summary>
    /// <param name="angle">How far a cone opens to each side, in degrees.</param>
    /// <param name="size">Of a box.</param>
    public static (Vector3 Place, Vector3 Direction) Pick(
        ParticleShape shape, float radius, float angle, Vector3 size, ref Dice dice)
    {
        switch (shape)
        {
            case ParticleShape.Sphere or ParticleShape.Hemisphere:
                Vector3 way = dice.Direction();
                if (shape == ParticleShape.Hemisphere)
                    way.Z = Math.Abs(way.Z);
                return (way * (radius * MathF.Cbrt(dice.Roll())), way);
            case ParticleShape.Cone:
                // What begins at the rim flies outwards most.
                Vector2 at = dice.InDisc();
                float open = MathF.Tan(Math.Clamp(angle, 0, 89) * (MathF.PI / 180));
                return (new(at * radius, 0), Vector3.Normalize(new(at * open, 1)));
            case ParticleShape.Circle:
                Vector2 rim = dice.InDisc();
                return (new(rim * radius, 0), rim == default ? Vector3.UnitX : new(Vector2.Normalize(rim), 0));
            case ParticleShape.Box:
                return (new Vector3(dice.Roll() - 0.5f, dice.Roll() - 0.5f, dice.Roll() - 0.5f) * size, Vector3.UnitZ);
            default:
                return (default, Vector3.UnitZ);
        }
    }
}

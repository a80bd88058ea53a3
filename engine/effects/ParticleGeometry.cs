using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Builds the triangles for a system's particles: for each one a square that faces the camera, or a copy of the
/// system's mesh.
/// </summary>
internal static class ParticleGeometry
{
    private static readonly Vector2[] mCornerCoordinates = [new(0, 0), new(0, 1), new(1, 1), new(1, 0)];

    public static DrawShape CreateShape(
        ParticleSystem system, ReadOnlySpan<Particle> particles, Camera camera, DrawList list)
    {
        Matrix4x4 toWorld = system.Space == ParticleSpace.Local ? system.Transform.LocalToWorld : Matrix4x4.Identity;
        return system.Mesh is { IsDestroyed: false } mesh
            ? CreateMeshes(system, mesh, particles, toWorld, list)
            : CreateSquares(system, particles, toWorld, camera.View, list);
    }

    /// <summary>Returns the mean scale of a matrix that may scale each axis differently.</summary>
    public static float GetMeanScale(in Matrix4x4 m) => MathF.Cbrt(Math.Abs(m.GetDeterminant()));

    /// <summary>Returns the largest distance from a particle's centre to its edge.</summary>
    public static float GetMaxRadius(ParticleSystem system, float size)
    {
        float largest = system.SizeOverLife.Length == 0 ? 1 : system.SizeOverLife.Max();
        float scale = system.Space == ParticleSpace.Local ? GetMeanScale(system.Transform.LocalToWorld) : 1;
        float radius = system.Mesh is { IsDestroyed: false } mesh
            ? mesh.Bounds.Center.Length() + mesh.Bounds.Extents.Length()
            : 0.71f;
        return (size * largest * radius + system.Stretch * system.StartSpeed.Max / 2) * scale;
    }

    private static DrawShape CreateSquares(ParticleSystem system, ReadOnlySpan<Particle> particles,
        scoped in Matrix4x4 toWorld, scoped in Matrix4x4 view, DrawList list)
    {
        Vector3 right = new(view.M11, view.M21, view.M31), up = new(view.M12, view.M22, view.M32);
        if (system.Flat)
            (right, up) = (system.Transform.Right, system.Transform.Forward);
        float scale = GetMeanScale(toWorld), stretch = system.Stretch;
        var colors = MemoryMarshal.Cast<Color, Vector4>(system.ColorOverLife);
        float[] sizes = system.SizeOverLife;
        DrawShape shape = list.AllocateShape(particles.Length * 4, particles.Length * 6);
        for (int i = 0; i < particles.Length; i++)
        {
            ref readonly Particle particle = ref particles[i];
            float lifeProgress = particle.Age / particle.Life;
            float half = particle.Size * scale * Interpolate(sizes, lifeProgress) / 2;
            (Vector3 x, Vector3 y) = (right * half, up * half);
            if (stretch > 0)
            {
                Vector3 movement = Vector3.TransformNormal(particle.Velocity, toWorld) * (stretch / 2);
                Stretch(ref x, ref y, movement, half);
            }
            else if (particle.Angle != 0)
            {
                (float sin, float cos) = MathF.SinCos(particle.Angle);
                (x, y) = (x * cos + y * sin, y * cos - x * sin);
            }
            Vector3 center = Vector3.Transform(particle.Position, toWorld);
            Color32 color = ToBytes(GetColor(particle, colors, lifeProgress));
            Span<UIVertex> quad = shape.Vertices.Slice(i * 4, 4);
            quad[0].Position = center - x - y;
            quad[1].Position = center - x + y;
            quad[2].Position = center + x + y;
            quad[3].Position = center + x - y;
            for (int corner = 0; corner < 4; corner++)
            {
                quad[corner].Color = color;
                quad[corner].Normal = Vector3.UnitY;
                quad[corner].Coordinates = mCornerCoordinates[corner];
            }
            ReadOnlySpan<int> indices = [i * 4, i * 4 + 1, i * 4 + 2, i * 4, i * 4 + 2, i * 4 + 3];
            indices.CopyTo(shape.Indices[(i * 6)..]);
        }
        return shape;
    }

    /// <summary>
    /// Stretches a particle's square along its direction of movement, as the camera sees it. A particle that flies
    /// straight towards the camera isn't stretched.
    /// </summary>
    private static void Stretch(ref Vector3 x, ref Vector3 y, Vector3 movement, float half)
    {
        Vector3 right = x / half, up = y / half;
        Vector2 seen = new(Vector3.Dot(movement, right), Vector3.Dot(movement, up));
        float length = seen.Length();
        if (length < 1e-4f || half <= 0)
            return;
        seen /= length;
        y = (right * seen.X + up * seen.Y) * (half + length);
        x = (right * seen.Y - up * seen.X) * half;
    }

    private static DrawShape CreateMeshes(ParticleSystem system, Mesh mesh, ReadOnlySpan<Particle> particles,
        scoped in Matrix4x4 toWorld, DrawList list)
    {
        var colors = MemoryMarshal.Cast<Color, Vector4>(system.ColorOverLife);
        int corners = mesh.VertexCount, count = 0;
        bool hasNormals = mesh.Normals.Length == corners, hasColors = mesh.Colors.Length == corners;
        Vector2[] coordinates = mesh.GetCoordinates(0);
        for (int i = 0; i < mesh.SubmeshCount; i++)
            count += mesh.GetTriangles(i).Length;
        DrawShape shape = list.AllocateShape(particles.Length * corners, particles.Length * count);
        int at = 0;
        for (int i = 0; i < particles.Length; i++)
        {
            ref readonly Particle particle = ref particles[i];
            float lifeProgress = particle.Age / particle.Life;
            Matrix4x4 place = Matrix4x4.CreateScale(particle.Size * Interpolate(system.SizeOverLife, lifeProgress))
                * Matrix4x4.CreateFromAxisAngle(particle.Axis, particle.Angle);
            place.Translation = particle.Position;
            place *= toWorld;
            Vector4 tint = GetColor(particle, colors, lifeProgress);
            for (int v = 0; v < corners; v++)
            {
                ref UIVertex vertex = ref shape.Vertices[i * corners + v];
                vertex.Position = Vector3.Transform(mesh.Positions[v], place);
                vertex.Normal = hasNormals ? Vector3.TransformNormal(mesh.Normals[v], place) : Vector3.UnitY;
                vertex.Coordinates = coordinates.Length == corners ? coordinates[v] : default;
                Color own = hasColors ? mesh.Colors[v] : Color.White;
                vertex.Color = ToBytes(tint * new Vector4(own.R, own.G, own.B, own.A));
            }
            for (int s = 0; s < mesh.SubmeshCount; s++)
                foreach (int index in mesh.GetTriangles(s))
                    shape.Indices[at++] = i * corners + index;
        }
        return shape;
    }

    private static Vector4 GetColor(in Particle particle, ReadOnlySpan<Vector4> colors, float lifeProgress)
    {
        var own = new Vector4(particle.Color.R, particle.Color.G, particle.Color.B, particle.Color.A);
        if (colors.Length == 0)
            return own;
        float place = lifeProgress * (colors.Length - 1);
        int previous = Math.Min((int)place, colors.Length - 1), next = Math.Min(previous + 1, colors.Length - 1);
        return own * Vector4.Lerp(colors[previous], colors[next], place - previous);
    }

    private static float Interpolate(float[] values, float lifeProgress)
    {
        if (values.Length == 0)
            return 1;
        float place = lifeProgress * (values.Length - 1);
        int previous = Math.Min((int)place, values.Length - 1), next = Math.Min(previous + 1, values.Length - 1);
        return values[previous] + (values[next] - values[previous]) * (place - previous);
    }

    private static Color32 ToBytes(Vector4 color)
    {
        color = Vector4.Clamp(color, Vector4.Zero, Vector4.One) * 255 + new Vector4(0.5f);
        return new((byte)color.X, (byte)color.Y, (byte)color.Z, (byte)color.W);
    }
}

using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Builds the triangles for a system's particles: for each one a square that faces the camera, or a copy of the
/// system's mesh.
/// </summary>
internal static class ParticleGeometry
{
    /// <summary>The distance from the centre of a square with sides of length 1 to its corners.</summary>
    private const float SQUARE_RADIUS = 0.71f;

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
        float maxFactor = system.SizeOverLife.Length == 0 ? 1 : system.SizeOverLife.Max();
        float scale = system.Space == ParticleSpace.Local ? GetMeanScale(system.Transform.LocalToWorld) : 1;
        float radius = system.Mesh is { IsDestroyed: false } mesh
            ? mesh.Bounds.Center.Length() + mesh.Bounds.Extents.Length()
            : SQUARE_RADIUS;
        return (size * maxFactor * radius + system.Stretch * system.StartSpeed.Max / 2) * scale;
    }

    private static DrawShape CreateSquares(ParticleSystem system, ReadOnlySpan<Particle> particles,
        scoped in Matrix4x4 toWorld, scoped in Matrix4x4 view, DrawList list)
    {
        // The directions in which the squares extend: those of the camera, or those of the system's horizontal plane.
        Vector3 right = new(view.M11, view.M21, view.M31), up = new(view.M12, view.M22, view.M32);
        if (system.Flat)
        {
            right = system.Transform.Right;
            up = system.Transform.Forward;
        }
        float scale = GetMeanScale(toWorld), stretch = system.Stretch;
        var colors = MemoryMarshal.Cast<Color, Vector4>(system.ColorOverLife);
        float[] sizes = system.SizeOverLife;
        DrawShape shape = list.AllocateShape(particles.Length * 4, particles.Length * 6);
        for (int i = 0; i < particles.Length; i++)
        {
            ref readonly Particle particle = ref particles[i];
            float lifeProgress = particle.Age / particle.Life;
            float halfSize = particle.Size * scale * Interpolate(sizes, lifeProgress) / 2;
            // The vectors from the centre of the square to the middles of its right and its upper side.
            Vector3 x = right * halfSize, y = up * halfSize;
            if (stretch > 0)
            {
                Vector3 movement = Vector3.TransformNormal(particle.Velocity, toWorld) * (stretch / 2);
                Stretch(ref x, ref y, movement, halfSize);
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
    private static void Stretch(ref Vector3 x, ref Vector3 y, Vector3 movement, float halfSize)
    {
        Vector3 right = x / halfSize, up = y / halfSize;
        // The movement as the camera sees it, in the plane of the square.
        Vector2 visibleMovement = new(Vector3.Dot(movement, right), Vector3.Dot(movement, up));
        float length = visibleMovement.Length();
        if (length < 1e-4f || halfSize <= 0)
            return;
        // Turn the y axis into this direction and lengthen it. The x axis stays at a right angle to it.
        Vector2 direction = visibleMovement / length;
        y = (right * direction.X + up * direction.Y) * (halfSize + length);
        x = (right * direction.Y - up * direction.X) * halfSize;
    }

    private static DrawShape CreateMeshes(ParticleSystem system, Mesh mesh, ReadOnlySpan<Particle> particles,
        scoped in Matrix4x4 toWorld, DrawList list)
    {
        var colors = MemoryMarshal.Cast<Color, Vector4>(system.ColorOverLife);
        int vertexCount = mesh.VertexCount;
        bool hasNormals = mesh.Normals.Length == vertexCount, hasColors = mesh.Colors.Length == vertexCount;
        Vector2[] coordinates = mesh.GetCoordinates(0);
        int indexCount = 0;
        for (int i = 0; i < mesh.SubmeshCount; i++)
            indexCount += mesh.GetTriangles(i).Length;

        DrawShape shape = list.AllocateShape(particles.Length * vertexCount, particles.Length * indexCount);
        int nextIndex = 0;
        for (int i = 0; i < particles.Length; i++)
        {
            ref readonly Particle particle = ref particles[i];
            float lifeProgress = particle.Age / particle.Life;
            Matrix4x4 matrix = Matrix4x4.CreateScale(particle.Size * Interpolate(system.SizeOverLife, lifeProgress))
                * Matrix4x4.CreateFromAxisAngle(particle.Axis, particle.Angle);
            matrix.Translation = particle.Position;
            matrix *= toWorld;
            Vector4 particleColor = GetColor(particle, colors, lifeProgress);
            int firstVertex = i * vertexCount;
            for (int v = 0; v < vertexCount; v++)
            {
                ref UIVertex vertex = ref shape.Vertices[firstVertex + v];
                vertex.Position = Vector3.Transform(mesh.Positions[v], matrix);
                vertex.Normal = hasNormals ? Vector3.TransformNormal(mesh.Normals[v], matrix) : Vector3.UnitY;
                vertex.Coordinates = coordinates.Length == vertexCount ? coordinates[v] : default;
                Color meshColor = hasColors ? mesh.Colors[v] : Color.White;
                vertex.Color = ToBytes(particleColor * new Vector4(meshColor.R, meshColor.G, meshColor.B, meshColor.A));
            }
            for (int submesh = 0; submesh < mesh.SubmeshCount; submesh++)
            {
                foreach (int index in mesh.GetTriangles(submesh))
                {
                    shape.Indices[nextIndex] = firstVertex + index;
                    nextIndex++;
                }
            }
        }
        return shape;
    }

    /// <summary>Returns the colour of a particle at its age.</summary>
    /// <param name="colors">The factors from <see cref="ParticleSystem.ColorOverLife"/>.</param>
    /// <param name="lifeProgress">The particle's age as a part of its life, from 0 to 1.</param>
    private static Vector4 GetColor(in Particle particle, ReadOnlySpan<Vector4> colors, float lifeProgress)
    {
        var startColor = new Vector4(particle.Color.R, particle.Color.G, particle.Color.B, particle.Color.A);
        if (colors.Length == 0)
            return startColor;
        float position = lifeProgress * (colors.Length - 1);
        int previous = Math.Min((int)position, colors.Length - 1), next = Math.Min(previous + 1, colors.Length - 1);
        return startColor * Vector4.Lerp(colors[previous], colors[next], position - previous);
    }

    /// <summary>
    /// Returns the value at a particle's age from a list that is spread evenly over its life, or 1 if the list is empty.
    /// </summary>
    private static float Interpolate(float[] values, float lifeProgress)
    {
        if (values.Length == 0)
            return 1;
        float position = lifeProgress * (values.Length - 1);
        int previous = Math.Min((int)position, values.Length - 1), next = Math.Min(previous + 1, values.Length - 1);
        return values[previous] + (values[next] - values[previous]) * (position - previous);
    }

    /// <summary>Converts a colour with values from 0 to 1 to bytes. Limits other values to that range.</summary>
    private static Color32 ToBytes(Vector4 color)
    {
        color = Vector4.Clamp(color, Vector4.Zero, Vector4.One) * 255 + new Vector4(0.5f);
        return new((byte)color.X, (byte)color.Y, (byte)color.Z, (byte)color.W);
    }
}

using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Kestrun;

/// <summary>
/// Draws a square grid on the ground around the origin, for measuring distances. Cameras that also draw the interface
/// don't show it.
/// </summary>
public sealed class SceneGridDrawer : Behaviour
{
    public enum Space { World, Self }

    public Color mainColor = KxColor.green;
    public Color subColor = KxColor.green * 0.5f;
    /// <summary>Metres between two lines.</summary>
    public float interval = 1;
    /// <summary>The number of lines from one main line to the next.</summary>
    public int subCounts = 5;
    /// <summary>The number of lines on each side of the middle one.</summary>
    public int halfSize = 10;
    public Space space = Space.World;
    public Material? lineMatMain, lineMatSub;

    private readonly List<Vector3> mEnds = [];

    /// <summary>
    /// Adds the start and end position of all main lines, or of all other lines, in the coordinates of the world.
    /// </summary>
    public void AddLines(bool isMain, List<Vector3> ends)
    {
        Matrix4x4 toWorld = space == Space.Self ? Transform.LocalToWorld : Matrix4x4.Identity;
        for (int i = -halfSize; i <= halfSize; i++)
        {
            bool isMainLine = i % Math.Max(subCounts, 1) == 0;
            if (isMainLine != isMain)
                continue;
            Add(new(-halfSize, 0, i), new(halfSize, 0, i));
            Add(new(i, 0, -halfSize), new(i, 0, halfSize));
        }

        void Add(Vector3 from, Vector3 to)
        {
            ends.Add(Vector3.Transform(from * interval, toWorld));
            ends.Add(Vector3.Transform(to * interval, toWorld));
        }
    }

    protected override void OnStart()
    {
        lineMatMain = LineMaterial.Create(lineMatMain, mainColor);
        lineMatSub = LineMaterial.Create(lineMatSub, subColor);
    }

    protected override void OnAfterScene(Camera camera)
    {
        if ((camera.CullingMask & Layers.Mask("UI")) != 0)
            return;
        Draw(isMain: false, lineMatSub, subColor);
        Draw(isMain: true, lineMatMain, mainColor);
    }

    private void Draw(bool isMain, Material? material, Color color)
    {
        if (material == null)
            return;
        mEnds.Clear();
        AddLines(isMain, mEnds);
        material.SetTint(color);
        Graphics.DrawLines(CollectionsMarshal.AsSpan(mEnds), material, color);
    }
}

using System.Numerics;
using Engine;
using Kestrun;

/// <summary>
/// Outlines of the interface below its object: blue what takes clicks, green those texts among it that know tags. They lie
/// in the world, so only canvases that do so too, or stand before a camera, show theirs.
/// </summary>
public sealed class DebugUILine : Behaviour
{
    private static readonly Vector3[] fourCorners = new Vector3[4];

    private readonly List<Graphic> mGraphics = [];

    protected override void OnAfterScene(Camera camera)
    {
        mGraphics.Clear();
        SceneObject.GetInChildren(mGraphics);
        foreach (Graphic graphic in mGraphics)
            if (graphic.RaycastTarget && graphic.IsActiveAndEnabled)
                Draw(graphic);
    }

    private static void Draw(Graphic graphic)
    {
        graphic.Rect.GetWorldCorners(fourCorners);
        (Vector3 a, Vector3 b, Vector3 c, Vector3 d) = (fourCorners[0], fourCorners[1], fourCorners[2], fourCorners[3]);
        Graphics.DrawLines([a, b, b, c, c, d, d, a], graphic is Text { Rich: true } ? KxColor.green : KxColor.blue, overAll: true);
    }
}

using System.Numerics;
using Engine;
using Kestrun;

/// <summary>
/// Draws outlines around the interface elements below its object that can be clicked: green for texts that support tags,
/// blue for all others. The lines are drawn in the world, so they are only visible for canvases that are in the world or
/// in front of a camera.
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

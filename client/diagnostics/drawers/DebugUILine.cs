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
                DrawOutline(graphic);
    }

    private static void DrawOutline(Graphic graphic)
    {
        graphic.Rect.GetWorldCorners(fourCorners);
        Vector3 a = fourCorners[0], b = fourCorners[1], c = fourCorners[2], d = fourCorners[3];
        Color color = graphic is Text { Rich: true } ? KxColor.green : KxColor.blue;
        Graphics.DrawLines([a, b, b, c, c, d, d, a], color, onTop: true);
    }
}

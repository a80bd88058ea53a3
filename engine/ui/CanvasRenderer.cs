/*
 * Hands a canvas's page to the cameras that may show it: CanvasSystem adds this component to
 * separately drawn canvases outside the mode Screen, and AddToDrawList then decides for each
 * camera.
 */
namespace Engine;

/// <summary>Lets cameras draw a canvas in the modes Camera and World.</summary>
internal sealed class CanvasRenderer : Renderer
{
    public override Bounds Bounds
    {
        get
        {
            Span<Vector3> corners = stackalloc Vector3[4];
            ((RectTransform)Transform).GetWorldCorners(corners);
            // Starting from a real corner instead of zero keeps the world origin out of the box.
            Vector3 min = corners[0], max = corners[0];
            foreach (Vector3 corner in corners)
            {
                min = Vector3.Min(min, corner);
                max = Vector3.Max(max, corner);
            }
            return Bounds.FromMinMax(min, max);
        }
    }

    protected internal override void AddToDrawList(Camera camera, DrawList list)
    {
        Canvas? canvas = GetComponent<Canvas>();
        if (canvas == null || !canvas.Enabled || !canvas.Page.IsDrawnSeparately)
            return;
        // A nested canvas follows the mode and camera of its root.
        Canvas root = canvas.RootCanvas;
        bool isShownByCamera = root.Mode == CanvasMode.Camera && root.ViewCamera == camera;
        if (root.Mode == CanvasMode.World || isShownByCamera)
            canvas.Page.AddToDrawList(list);
    }
}

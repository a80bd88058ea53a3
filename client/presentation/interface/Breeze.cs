using System.Numerics;
using Engine;

namespace Kestrun.UI;

/// <summary>
/// Makes the inside of an image move as if in the wind, while its edges stay fixed. The image can therefore lie over the
/// same part of a larger one. Only the texture moves, not the element itself. A window is redrawn when one of its
/// elements changes, so all elements with this component move at the same time, only a few times a second, and not while
/// the app is in the background.
/// </summary>
public sealed class Breeze : MeshEffect
{
    private const int CELLS = 12;
    /// <summary>The number of times that the image is moved in a second.</summary>
    private const int STEPS_PER_SECOND = 8;
    /// <summary>
    /// How quickly the movement grows from the edges to the center. With a factor of 1, only the center would move by the
    /// full distance.
    /// </summary>
    private const float GROWTH = 1.7f;
    /// <summary>
    /// The vertical movement is slower than the horizontal one by this factor, so that the whole movement doesn't repeat
    /// exactly.
    /// </summary>
    private const float VERTICAL_SPEED = 0.71f;

    private static readonly UIVertex[] mCorners = new UIVertex[4];

    /// <summary>
    /// The point that moves most: (0, 0) is the lower left corner of the image, (1, 1) the upper right one.
    /// </summary>
    public Vector2 middle = new(0.5f, 0.5f);
    /// <summary>The maximum movement to each side, relative to the image's width and height.</summary>
    public Vector2 swing;
    /// <summary>The number of waves between opposite edges of the image. Values above 0 make it look like cloth.</summary>
    public Vector2 wave;
    /// <summary>The duration of one movement to both sides and back, in seconds.</summary>
    public float seconds = 4;

    private long mStep;

    protected override void OnLate()
    {
        long step = (long)(Time.RealNow * STEPS_PER_SECOND);
        if (step == mStep || !Input.HasFocus)
            return;
        mStep = step;
        MarkGraphicDirty();
    }

    public override void ModifyMesh(VertexBuilder builder)
    {
        // Only images that consist of one rectangle can move.
        if (builder.Vertices.Count != mCorners.Length)
            return;

        builder.Vertices.CopyTo(mCorners);
        builder.Clear();
        // The time so far, as a number of movements. It begins again after 1000, because a large float would be too inaccurate.
        float elapsedMovements = (float)((double)mStep / STEPS_PER_SECOND / seconds % 1000);
        for (int row = 0; row <= CELLS; row++)
            for (int column = 0; column <= CELLS; column++)
                builder.Vertices.Add(CreateVertex(new Vector2(column, row) / CELLS, elapsedMovements));
        for (int row = 0; row < CELLS; row++)
        {
            for (int column = 0; column < CELLS; column++)
            {
                int start = row * (CELLS + 1) + column;
                int above = start + CELLS + 1;
                builder.AddTriangle(start, above, above + 1);
                builder.AddTriangle(above + 1, start + 1, start);
            }
        }
    }

    /// <param name="point">The position in the image, from (0, 0) to (1, 1).</param>
    private UIVertex CreateVertex(Vector2 point, float elapsedMovements)
    {
        // The movement runs over the image like a wave, so it reaches each point at another time.
        float phase = MathF.Tau * (elapsedMovements - Vector2.Dot(wave, point));
        float movementFactor = GetMovementFactor(point.X, middle.X) * GetMovementFactor(point.Y, middle.Y);
        Vector2 source = point - movementFactor * swing * new Vector2(MathF.Sin(phase), MathF.Sin(phase * VERTICAL_SPEED));

        // The vertex stays at its place, but shows a point of the image beside it.
        UIVertex lowerLeft = mCorners[0];
        UIVertex upperRight = mCorners[2];
        return lowerLeft with
        {
            Position = lowerLeft.Position + (upperRight.Position - lowerLeft.Position) * new Vector3(point, 0),
            Coordinates = lowerLeft.Coordinates + (upperRight.Coordinates - lowerLeft.Coordinates) * source,
        };
    }

    /// <summary>Returns how much a point moves: 0 at the edges, 1 near the center.</summary>
    private static float GetMovementFactor(float point, float middle)
    {
        float closeness = point < middle ? point / middle : (1 - point) / (1 - middle);
        float movement = MathF.Min(1, GROWTH * closeness);
        // This curve begins and ends smoothly.
        return movement * movement * (3 - 2 * movement);
    }
}

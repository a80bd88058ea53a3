using System.Numerics;
using Engine;

namespace Kestrun.UI;

/// <summary>
/// Lets the inside of a picture sway as in the wind, while its edges stay where they are: so a part of a larger picture can
/// lie over its own place there. It moves what is seen, not the element. A window that shows nothing else than interface is only drawn
/// anew when something changes, so all of them move together, a few times a second, and rest while the player is elsewhere.
/// </summary>
public sealed class Breeze : MeshEffect
{
    private const int CELLS = 12;
    /// <summary>Steps in a second.</summary>
    private const int RATE = 8;
    /// <summary>How much sooner than at the middle all of it moves.</summary>
    private const float STIFF = 1.7f;
    /// <summary>Up and down takes longer than to and fro, so that no two swings are alike.</summary>
    private const float SLOWER = 0.71f;

    private static readonly UIVertex[] mCorners = new UIVertex[4];

    /// <summary>What moves most, from the lower left corner (0, 0) to the upper right one (1, 1).</summary>
    public Vector2 middle = new(0.5f, 0.5f);
    /// <summary>How far that goes to each side, in parts of the picture's width and height.</summary>
    public Vector2 swing;
    /// <summary>How many swings lie between one edge and the other one, so that cloth ripples.</summary>
    public Vector2 wave;
    /// <summary>For one swing.</summary>
    public float seconds = 4;

    private long mStep;

    protected override void OnLate()
    {
        long step = (long)(Time.RealNow * RATE);
        if (step == mStep || !Input.HasFocus)
            return;
        mStep = step;
        MarkGraphic();
    }

    public override void ModifyMesh(VertexBuilder builder)
    {
        if (builder.Vertices.Count != mCorners.Length)
            return;
        builder.Vertices.CopyTo(mCorners);
        builder.Clear();
        float now = (float)((double)mStep / RATE / seconds % 1000);
        for (int row = 0; row <= CELLS; row++)
            for (int column = 0; column <= CELLS; column++)
                builder.Vertices.Add(At(new Vector2(column, row) / CELLS, now));
        for (int row = 0; row < CELLS; row++)
        {
            for (int column = 0; column < CELLS; column++)
            {
                int start = row * (CELLS + 1) + column, above = start + CELLS + 1;
                builder.AddTriangle(start, above, above + 1);
                builder.AddTriangle(above + 1, start + 1, start);
            }
        }
    }

    private UIVertex At(Vector2 place, float now)
    {
        UIVertex low = mCorners[0], high = mCorners[2];
        float phase = MathF.Tau * (now - Vector2.Dot(wave, place));
        float share = Share(place.X, middle.X) * Share(place.Y, middle.Y);
        Vector2 seen = place - share * swing * new Vector2(MathF.Sin(phase), MathF.Sin(phase * SLOWER));
        return low with
        {
            Position = low.Position + (high.Position - low.Position) * new Vector3(place, 0),
            Coordinates = low.Coordinates + (high.Coordinates - low.Coordinates) * seen,
        };
    }

    /// <summary>From 0 at both edges to 1 around the middle.</summary>
    private static float Share(float place, float middle)
    {
        float part = MathF.Min(1, STIFF * (place < middle ? place / middle : (1 - place) / (1 - middle)));
        return part * part * (3 - 2 * part);
    }
}

using System.Numerics;
using Engine;
using Kestrun.UI;

namespace Kestrun.Tests.Presentation;

public sealed class BreezeTests : WorldTest
{
    /// <summary>Otherwise one would see where it lies over the rest of a picture.</summary>
    [Fact]
    public void A_picture_sways_within_edges_that_stay()
    {
        Breeze breeze = new SceneObject("flag", typeof(Breeze)).GetComponent<Breeze>()!;
        (breeze.middle, breeze.swing, breeze.wave) = (new(0.7f, 0.5f), new(0.1f), new(1.3f, 0.2f));
        var builder = new VertexBuilder();
        builder.AddQuad(new Rect(0, 0, 1, 1), new Rect(0, 0, 1, 1), new Color32(255, 255, 255, 255));
        breeze.ModifyMesh(builder);
        float most = 0;
        foreach (UIVertex vertex in builder.Vertices)
        {
            var place = new Vector2(vertex.Position.X, vertex.Position.Y);
            float moved = Vector2.Distance(place, vertex.Coordinates);
            bool isEdge = place.X is < 0.001f or > 0.999f || place.Y is < 0.001f or > 0.999f;
            Assert.True(!isEdge || moved < 0.0001f, $"{place} moves by {moved}");
            most = Math.Max(most, moved);
        }
        Assert.InRange(most, 0.05f, 0.15f);
    }
}

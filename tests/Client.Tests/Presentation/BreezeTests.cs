using System.Numerics;
using Engine;
using Kestrun.UI;

namespace Kestrun.Tests.Presentation;

public sealed class BreezeTests : WorldTest
{
    /// <summary>
    /// If the edges moved too, the player would see the border between the image and the larger one behind it.
    /// </summary>
    [Fact]
    public void The_inside_of_an_image_moves_but_its_edges_stay()
    {
        const float SWING = 0.1f;
        Breeze breeze = new SceneObject("flag", typeof(Breeze)).GetComponent<Breeze>()!;
        breeze.middle = new(0.7f, 0.5f);
        breeze.swing = new(SWING);
        breeze.wave = new(1.3f, 0.2f);
        // Without movement, each vertex of this image has texture coordinates that are equal to its position.
        var builder = new VertexBuilder();
        builder.AddQuad(new Rect(0, 0, 1, 1), new Rect(0, 0, 1, 1), new Color32(255, 255, 255, 255));

        breeze.ModifyMesh(builder);

        float maxMovement = 0;
        foreach (UIVertex vertex in builder.Vertices)
        {
            var position = new Vector2(vertex.Position.X, vertex.Position.Y);
            float movement = Vector2.Distance(position, vertex.Coordinates);
            bool isEdge = position.X is < 0.001f or > 0.999f || position.Y is < 0.001f or > 0.999f;
            if (isEdge)
                Assert.True(movement < 0.0001f, $"{position} moves by {movement}");
            maxMovement = Math.Max(maxMovement, movement);
        }
        Assert.InRange(maxMovement, SWING / 2, SWING * 1.5f);
    }
}

using Engine;

namespace Kestrun;

/// <summary>The layers by whose names the game's code, templates and scenes choose what cameras, lights and rays see.</summary>
public static class GameLayers
{
    private static readonly (int Layer, string Name)[] mNames =
    [
        (0, "Default"), (5, "UI"), (8, "Hud"), (9, "GroundNormal"), (10, "ModelNormal"),
        // Entities put their models on this one by its number.
        (11, "Entity"),
        (12, "Reflection"), (13, "Ignore Projector"), (14, "Bloom"),
    ];

    /// <summary>To be called at the start, before anything names a layer.</summary>
    public static void Define()
    {
        foreach ((int layer, string name) in mNames)
            Layers.Define(layer, name);
    }
}

using Engine;

namespace Kestrun;

/// <summary>
/// The names of the layers. The game's code, templates and scenes use them to choose what cameras, lights and rays can
/// see.
/// </summary>
public static class GameLayers
{
    private static readonly (int Layer, string Name)[] mNames =
    [
        (0, "Default"), (5, "UI"), (8, "Hud"), (9, "GroundNormal"), (10, "ModelNormal"),
        // Entities use this layer by its number, GlobalConstant.ENTITY_LAYER_VALUE.
        (11, "Entity"),
        (12, "Reflection"), (13, "Ignore Projector"), (14, "Bloom"),
    ];

    /// <summary>Defines all layers. Must be called at the start, before a layer is used by its name.</summary>
    public static void Define()
    {
        foreach ((int layer, string name) in mNames)
            Layers.Define(layer, name);
    }
}

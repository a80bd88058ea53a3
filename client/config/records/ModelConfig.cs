using System.Numerics;
using Newtonsoft.Json.Linq;

namespace Kestrun.Config;

/// <summary>A model: the paths of its assets, and the positions of its hit effects and its health bar.</summary>
public sealed class ModelConfig : KxConfig
{
    [OwnKey]
    public int modelId;
    public string? modelName;
    public float modelScale;
    [ReplacedBy(nameof(path), nameof(modelPrefabName))]
    public string? modelPath;
    [ReplacedBy(nameof(path), nameof(motionPrefabName))]
    public string? motionPath;
    public string? path;
    public string? modelPrefabName;
    public string? motionPrefabName;
    [Numbers(3)]
    public float[]? beHitEffectPosition;
    [Numbers(3)]
    public float[]? lifePosition;
    public Vector3 behitPos;
    public Vector3 lifePos;
    [RowOf(ResourceDefine.SoundCfg)]
    public int soundId;

    /// <summary>
    /// The image on the sprite sheet that windows show as the portrait of this model. If it is empty, they show a
    /// default portrait.
    /// </summary>
    [SpriteOf(ResourceDefine.portraitSheet)]
    public string? portrait;

    public override void ProcessOnLoad(JToken data)
    {
        base.ProcessOnLoad(data);
        SetDerivedFields();
    }

    public override void StreamOnLoad(bool isArray, object? data)
    {
        base.StreamOnLoad(isArray, data);
        SetDerivedFields();
    }

    private void SetDerivedFields()
    {
        behitPos = MathHelper.ToVector3(beHitEffectPosition);
        lifePos = MathHelper.ToVector3(lifePosition);
        if (string.IsNullOrEmpty(path))
            return;
        if (!string.IsNullOrEmpty(modelPrefabName))
            modelPath = $"{path}/{modelPrefabName}";
        if (!string.IsNullOrEmpty(motionPrefabName))
            motionPath = $"{path}/{motionPrefabName}";
    }
}

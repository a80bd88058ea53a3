namespace Kestrun.Config;

/// <summary>An object of a scene that is only created when the camera comes near.</summary>
public sealed class SceneGoInfo : KxConfig
{
    public string? prefab;
    public float[]? pos = [0, 0, 0];
    public float[]? rot = [0, 0, 0];
    public float[]? scale = [0, 0, 0];
    public string[]? lights = [];
    public float[]? boundsPos = [0, 0, 0];
    public float[]? boundsSize = [0, 0, 0];
}

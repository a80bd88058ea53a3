using Engine;

namespace Kestrun;

/// <summary>Turns fog on or off for one camera, independently of the other cameras.</summary>
public sealed class CameraFogSetting : Behaviour
{
    public bool enbleFog = true;

    /// <summary>The setting of the other cameras.</summary>
    private bool mbFogSetting;

    protected override void OnBeforeRender(Camera camera)
    {
        mbFogSetting = Graphics.Fog;
        Graphics.Fog = enbleFog;
    }

    protected override void OnAfterRender(Camera camera) => Graphics.Fog = mbFogSetting;
}

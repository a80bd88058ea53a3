using Engine;

namespace Kestrun;

/// <summary>Gives one camera fog, or none, whatever the others have.</summary>
public sealed class CameraFogSetting : Behaviour
{
    public bool enbleFog = true;

    private bool mbFogSetting;

    protected override void OnBeforeRender(Camera camera) => (mbFogSetting, Graphics.Fog) = (Graphics.Fog, enbleFog);
    protected override void OnAfterRender(Camera camera) => Graphics.Fog = mbFogSetting;
}

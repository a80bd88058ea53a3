using Engine;

/// <summary>Lets shaders know how far things are from its camera.</summary>
public sealed class EnableCameraDepth : Behaviour
{
    protected override void OnStart()
    {
        Camera? camera = GetComponent<Camera>();
        if (camera != null)
            camera.DepthTexture = true;
    }
}

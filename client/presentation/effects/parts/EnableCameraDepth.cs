using Engine;

/// <summary>
/// Makes the camera on the same object create a depth texture, from which shaders can read the distance of objects.
/// </summary>
public sealed class EnableCameraDepth : Behaviour
{
    protected override void OnStart()
    {
        Camera? camera = GetComponent<Camera>();
        if (camera != null)
            camera.DepthTexture = true;
    }
}

using Engine;

namespace Kestrun.Test;

/// <summary>
/// Shows a video in an image of the interface. The object must have a <see cref="VideoPlayer"/> and a
/// <see cref="RawImage"/>.
/// </summary>
public sealed class TestVideo : ScriptBehaviour
{
    private const float VOLUME = 0.1f;

    private VideoPlayer? videoPlayer;
    private RawImage? rawImage;

    protected override void OnStart()
    {
        videoPlayer = GetComponent<VideoPlayer>();
        rawImage = GetComponent<RawImage>();
        if (videoPlayer != null && videoPlayer.SoundCount > 0)
            videoPlayer.SetVolume(0, VOLUME);
    }

    public override void Loop()
    {
        if (videoPlayer != null && rawImage != null && videoPlayer.Texture != null)
            rawImage.Texture = videoPlayer.Texture;
    }
}

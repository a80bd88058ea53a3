using System.Text;
using Engine;

namespace Kestrun.Game;

/// <summary>The window of the first start: what is being loaded or updated, and how far that is.</summary>
public sealed class ResWindow : BaseLodingWindow
{
    private readonly StringBuilder mStringBuilder = new();
    private Text? mTxtTips;
    private Text? mTxtProgress;
    private Slider? mSliderProgress;
    private int mShownPercent = -1;

    public override void Init()
    {
        base.Init();
        SceneObject? window = CreateWindow("Loading/reswindow.prefab");
        if (window == null)
            return;
        mTxtTips = window.Transform.Find("txt_tips")?.GetComponent<Text>();
        mTxtProgress = window.Transform.Find("txt_progress")?.GetComponent<Text>();
        mSliderProgress = window.Transform.Find("sl_progress")?.GetComponent<Slider>();
    }

    public override void Loop()
    {
        bool isDownloading = GlobalContext.progressInfo.type == GlobalContext.ProgressType.DownloadRes;
        string tips = GetProgressTips(mStringBuilder, switchTips: false, isDownloading);
        float progress = StepProgress();
        if (mTxtTips != null)
            mTxtTips.Value = tips;
        if (mSliderProgress != null)
            mSliderProgress.Value = progress;
        ShowPercent((int)(progress * 100));
    }

    private void ShowPercent(int percent)
    {
        if (mTxtProgress == null || percent == mShownPercent)
            return;
        mShownPercent = percent;
        mTxtProgress.Value = $"{percent}%";
    }
}

using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <content>What is made ready ahead so that the game doesn't stutter, and the pictures of the first screens.</content>
public sealed partial class ResMgr
{
    private const string FONT_PATH = "Fonts/WRYH.ttf";

    private bool mShaderWarmedUp;
    private bool mFontTextureWarmedUp;

    public Texture? logoTexture { get; private set; }
    public Texture? subLogoTexture { get; private set; }
    public Texture? loginBgTexture { get; private set; }

    /// <summary>Compiles, once, what the loaded materials will draw with.</summary>
    public void WarmUpShaders()
    {
        if (!mShaderWarmedUp)
            Shader.WarmUp();
        mShaderWarmedUp = true;
    }

    /// <summary>Draws the game's characters into the font's texture. Done once both bundles are open.</summary>
    public void WarmUpFontTexture()
    {
        Bundle? fonts = GetABOfAsset(FONT_PATH);
        if (mFontTextureWarmedUp || fonts == null ||
            !IsAbLoaded(GetABCacheKeyByAssetPath(ResourceDefine.characterSetPath)))
            return;
        var font = fonts.Read(GetAssetFullPathInsideAssetBundle(FONT_PATH), typeof(Font)) as Font;
        var characters = LoadResource<TextAsset>(ResourceDefine.characterSetPath, false, 0, true);
        if (font == null || characters == null)
            return;
        font.Request(characters.Text, GlobalConstant.WARMUP_FONT_SIZE);
        mFontTextureWarmedUp = true;
        Assets.Release(characters);
    }

    /// <summary>A routine that reads the pictures that aren't there yet. A game may leave any of them out.</summary>
    public IEnumerator LoadExtraTextures()
    {
        if (logoTexture == null)
            yield return ReadPicture("logo.png", picture => logoTexture = picture);
        if (subLogoTexture == null)
            yield return ReadPicture("subLogo.png", picture => subLogoTexture = picture);
        if (loginBgTexture == null)
            yield return ReadPicture("loginBg.jpg", picture => loginBgTexture = picture);
    }

    public void DestroyExtraTextures()
    {
        Destroy(logoTexture);
        Destroy(subLogoTexture);
        Destroy(loginBgTexture);
        logoTexture = subLogoTexture = loginBgTexture = null;
    }

    private static IEnumerator ReadPicture(string name, Action<Texture?> take)
    {
        string file = CommonHelper.PathCombine(CommonHelper.GetAppABPath(false), name);
        using WebRequest read = WebRequest.Get(CommonHelper.GetLocalFileWWWURL(file)).Send();
        yield return read;
        if (read.Error is null)
            take(Texture.Decode(read.Bytes));
    }
}

using Engine;

namespace Kestrun.Game;

/// <summary>Holds the window that covers a change of scene. Lives through all of them, mostly hidden.</summary>
public sealed class LoadingCanvas : Behaviour
{
    private const string PREFAB = "Loading/Canvas.prefab";
    private const string NAME = "Canvas";

    private static LoadingCanvas? mInstance;

    public static LoadingCanvas Instance => mInstance == null ? mInstance = Create() : mInstance;

    public void ShowOrHideLoadingWindow(bool isShow)
    {
        if (isShow)
            GlobalContext.progressInfo.Clear();
        SceneObject.SetActive(isShow);
    }

    private static LoadingCanvas Create()
    {
        SceneObject canvas = ResourceHelper.LoadGoInstance(PREFAB) ?? new SceneObject(NAME);
        canvas.Name = NAME;
        canvas.SetActive(false);
        EngineObject.Persist(canvas);
        return canvas.AddComponent<LoadingCanvas>();
    }
}

/*
 * Provides a singleton whose stop call returns without doing anything.
 */
namespace Kestrun.Game;

/// <summary>Downloads changed files.</summary>
public sealed class HttpDownloadMgr : KxSingleton<HttpDownloadMgr>
{
    public void StopAllDownload() { }
}

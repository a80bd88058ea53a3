namespace Kestrun.Server;

/// <summary>Why a request is refused. The client shows the text of this number.</summary>
internal static class Refusal
{
    public const int WRONG_NAME = 301;
    public const int NAME_TAKEN = 302;
    public const int NO_SUCH_ROLE = 303;
    public const int NO_SUCH_SCENE = 304;
    public const int TOO_MANY_ROLES = 305;
    public const int NOT_NOW = 306;
    public const int WRONG_TEXT = 307;
    public const int GONE = 310;
    public const int TOO_FAR = 311;
    public const int NOT_HIS = 312;
    public const int NOT_PLAYING = 313;
}

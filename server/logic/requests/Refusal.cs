namespace Kestrun.Server;

/// <summary>Reasons why a request is refused. The client shows the text that has this number.</summary>
internal static class Refusal
{
    public const int WRONG_NAME = 301;
    public const int NAME_TAKEN = 302;
    public const int NO_SUCH_ROLE = 303;
    public const int NO_SUCH_SCENE = 304;
    public const int TOO_MANY_ROLES = 305;
    public const int NOT_NOW = 306;
    public const int WRONG_TEXT = 307;
    public const int ITEM_GONE = 310;
    public const int TOO_FAR = 311;
    public const int NOT_YOURS = 312;
    public const int NO_SUCH_PLAYER = 313;
}

namespace Engine;

public enum AppPlatform { Linux, Windows, MacOS, Android, IOS }
public enum Reachability { None, Mobile, Local }

/*
 * Holds one touch as a mutable value that compares by its contents.
 */
namespace Engine;

public enum TouchPhase { Began, Moved, Stationary, Ended, Canceled }
public record struct Touch(int Id, Vector2 Position, Vector2 Delta, TouchPhase Phase);

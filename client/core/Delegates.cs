/*
 * Callbacks take up to five typed arguments, or any number as objects in one array.
 */
namespace Kestrun;

// The types of handlers for the client's events and callbacks.

public delegate void EmptyDelegate();
public delegate void OneDelegate<in T1>(T1 arg1);
/// <summary>
/// If several handlers are combined, the caller gets only the last one's result.
/// </summary>
public delegate bool OneBoolDelegate<in T1>(T1 arg1);
public delegate void TwoDelegate<in T1, in T2>(T1 arg1, T2 arg2);
public delegate void ThreeDelegate<in T1, in T2, in T3>(T1 arg1, T2 arg2, T3 arg3);
public delegate void FourDelegate<in T1, in T2, in T3, in T4>(T1 arg1, T2 arg2, T3 arg3, T4 arg4);
public delegate void FiveDelegate<in T1, in T2, in T3, in T4, in T5>(T1 arg1, T2 arg2, T3 arg3, T4 arg4, T5 arg5);
/// <summary>
/// The parameter isn't declared params, so callers must build the array themselves.
/// </summary>
public delegate void ParamsDelegate(object?[] args);

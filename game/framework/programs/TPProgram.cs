using System.Collections;

/// A timed behaviour: a coroutine that yields the commands of its handle, one after another.
public delegate IEnumerator TPProgram(TPCode code);

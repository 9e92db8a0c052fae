namespace Kestrava.Realtime;

/// <summary>First byte of every ordered message. The room sends each player one stream of them; state packets refer to it.</summary>
enum Message : byte
{
    Welcome, // your number, slot, first free object, tick, master, everybody present
    PlayerJoined, // player, user id as proven at login, name
    PlayerLeft, // player, master
    PlayerObject, // object, player whose body in the room it is
    Spawn, // first object, template, and for each object: holder, components, words
    Despawn, // first object
    Await, // first object: its holder is back, and brings it as it is now
    Authority, // object, holder, words that may still be missing
    Words, // object, words: a change too large for one packet
    Call, // object, component, call, sender (to the room: receiver), arguments
    Request, // object: may I write it? From the room: this player asks, please let go
    Release, // object, for whom, last words
    Interest, // object, player, whether he always hears it in full
}

/// <summary>Why something that arrived was dropped.</summary>
public enum Refusal { None, Damaged, Late, Early, UnknownObject, NotAllowed, TooMany, OtherEdition }

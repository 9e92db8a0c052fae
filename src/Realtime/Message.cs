namespace Kestrava.Realtime;

/// <summary>First byte of every ordered message. The room sends each player one stream of them; state packets refer to it.</summary>
enum Message : byte
{
    Welcome, // player's number, slot, last object count, tick, master, proof of the seat, everybody present
    PlayerJoined, // player, user id as proven at login, name
    PlayerLeft, // player, master
    PlayerObject, // object, the player whom it represents
    Spawn, // first object, template, and for each object: holder, components, words
    Despawn, // first object
    Await, // first object: its holder is back and sends its current state
    Authority, // object, holder, words that may still be missing
    Words, // object, words: a change too large for one packet
    Call, // object, component, call, sender (to the room: receiver), arguments
    Request, // object: asks for authority. From the room to the holder: this player asks for it
    Release, // object, next holder, last words
    Interest, // object, player, whether they get every change
}

/// <summary>Why a received message or packet was dropped.</summary>
public enum Refusal { None, Damaged, Late, Early, UnknownObject, NotAllowed, TooMany, OtherEdition }

/** Room for the entries of one conversation; what is left holds half a billion conversations. */
const POSITION_BITS = 24;
const POSITIONS = 2 ** POSITION_BITS;

/** The key of an entry. Position 0 stands for the conversation's name, which only the search knows as an entry. */
export function messageNumber(conversation: number, position: number): number {
  return conversation * POSITIONS + position;
}

export function conversationOfMessage(number: number): number {
  return Math.floor(number / POSITIONS);
}

export function isNameEntry(number: number): boolean {
  return number % POSITIONS === 0;
}

/** First and last key that a conversation's entries can have, the name's included. */
export function messageRange(conversation: number): { first: number; last: number } {
  return { first: messageNumber(conversation, 0), last: messageNumber(conversation, POSITIONS - 1) };
}

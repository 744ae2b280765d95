/** Has the daemon's program make a picture smaller that comes through its standard input, and do nothing else. */
export const SCALE_ARGUMENT = '--scale-picture';
/** Has it turn one upright, which keeps its size. */
export const TURN_ARGUMENT = '--turn-picture';

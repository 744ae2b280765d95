export interface Size {
  width: number;
  height: number;
}

/** How small a window may get, as far as the screen has room and the window system agrees. */
export class MinimumSize {
  /** The window's size when it settled last, if that was too small. */
  private smallSize: Size | undefined;

  constructor(private readonly minimum: Size) {}

  /** The size for a window that has settled at another one, and whether to ask for it. */
  correct({ width, height }: Size, room: Size = this.minimum): { size: Size; isWorthAsking: boolean } {
    const size = {
      width: Math.max(width, Math.min(this.minimum.width, room.width)),
      height: Math.max(height, Math.min(this.minimum.height, room.height)),
    };
    const isSmall = width < size.width || height < size.height;
    // The window system has made it so again, on a half of the screen for example.
    const isRefused = width === this.smallSize?.width && height === this.smallSize.height;
    this.smallSize = isSmall ? { width, height } : undefined;
    return { size, isWorthAsking: isSmall && !isRefused };
  }
}

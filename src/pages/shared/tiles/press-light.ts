/** A finger that rests so long isn't beginning to scroll. */
const HOLD_MS = 100;
/** So that the quickest tap is seen. */
const LINGER_MS = 130;

/**
 * Gives the pressed tile the class `pressed`. With `:active` a quick tap would have both panes drawn in
 * the frame that brings its line; here the line comes first, and the light with the frame after it.
 * So does a new tick: for that one frame the tile has the class `unticked`.
 */
export function lightPressedTiles(grid: HTMLElement): void {
  let lit: Element | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const tileOf = ({ target }: Event) => (target as Element).closest('.tile:enabled');
  const light = (tile: Element | null) => {
    if (tile === lit) return;
    lit?.classList.remove('pressed');
    tile?.classList.add('pressed');
    lit = tile;
  };
  const after = (ms: number, step: () => void) => {
    clearTimeout(timer);
    timer = setTimeout(step, ms);
  };
  const fade = () => after(LINGER_MS, () => light(null));

  grid.addEventListener('pointerdown', (press) => {
    const tile = tileOf(press);
    light(null);
    after(press.pointerType === 'mouse' ? 0 : HOLD_MS, () => light(tile));
  });
  // A finger also leaves when it lifts, and when the list begins to scroll; a mouse stays.
  grid.addEventListener('pointerleave', fade);
  grid.addEventListener('pointerup', ({ pointerType }) => pointerType === 'touch' || fade());
  grid.addEventListener('click', (tap) => {
    const tile = tileOf(tap);
    if (!tile?.querySelector('.ordered')) tile?.classList.add('unticked');
    requestAnimationFrame(() =>
      setTimeout(() => {
        tile?.classList.remove('unticked');
        light(tile);
        fade();
      }),
    );
  });
}

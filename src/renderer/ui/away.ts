const ROOM = 50;

/** A row let go clearly beside its list stays where it was. */
export function awayFrom(list: HTMLElement): (event: PointerEvent) => boolean {
  return ({ clientX }) => {
    const { left, right } = list.getBoundingClientRect();
    return clientX < left - ROOM || clientX > right + ROOM;
  };
}

// The whiteboard looks for its fonts beside the page, and then somewhere outside. It does both while it loads, so this
// comes before it: nothing is asked of the outside.

Object.assign(window, { EXCALIDRAW_ASSET_PATH: new URL('.', location.href).href });

const isOutside = (source: string): boolean => source.startsWith('url(http') && !source.includes(location.origin);

window.FontFace = class extends FontFace {
  constructor(family: string, source: string | BufferSource, descriptors?: FontFaceDescriptors) {
    const own =
      typeof source === 'string'
        ? source
            .split(', ')
            .filter((place) => !isOutside(place))
            .join(', ')
        : source;
    super(family, own, descriptors);
  }
};

interface CardTools {
  interpolateMedia(mediaId: string, factor: number): Promise<void>
  cancelInterpolation(mediaId: string): void
}

const files = import.meta.glob<CardTools>(['@/media/interpolation/interpolate-media.ts'])

/** A tool for the card's menu, loaded when it is used; null in a studio that is built without it. */
function tool<Name extends keyof CardTools>(
  name: Name,
  file: string,
): (() => Promise<CardTools[Name]>) | null {
  const load = Object.entries(files).find(([path]) => path.endsWith(file))?.[1]
  return load ? async () => (await load())[name] : null
}

export const cardTools = {
  interpolate: tool('interpolateMedia', '/interpolate-media.ts'),
  cancelInterpolation: tool('cancelInterpolation', '/interpolate-media.ts'),
}

import type { MediaMetadata } from '@/storage/records'

interface CardTools {
  interpolateMedia(mediaId: string, factor: number): Promise<void>
  cancelInterpolation(mediaId: string): void
  mediaAnalysisService: { analyzeMedia(media: MediaMetadata): Promise<boolean> }
  traceIntoLayers(request: { mediaId: string }): Promise<unknown>
}

const files = import.meta.glob<CardTools>([
  '@/media/interpolation/interpolate-media.ts',
  '@/local-ai/media-analysis.ts',
  '@/render/shapes/trace-picture.ts',
])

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
  analyze: tool('mediaAnalysisService', '/media-analysis.ts'),
  trace: tool('traceIntoLayers', '/trace-picture.ts'),
}

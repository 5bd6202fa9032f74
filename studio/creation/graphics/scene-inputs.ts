import type { GraphicItem, TimelineItem } from '@/document/records'

export type GraphicInput = 'matte' | 'track' | 'words' | 'beats'

/** What each input can be read from, and what the agent hears otherwise. */
const SOURCES: Record<GraphicInput, { types: readonly TimelineItem['type'][]; refusal: string }> = {
  matte: {
    types: ['video', 'image', 'text', 'shape', 'lottie', 'composition'],
    refusal: 'A matte comes from a layer with a picture.',
  },
  track: {
    types: ['video', 'image', 'text', 'shape', 'lottie', 'composition', 'graphic', 'controller', 'subtitle'],
    refusal: 'Only a layer with a place on the canvas can be followed.',
  },
  words: { types: ['subtitle'], refusal: 'That clip has no captions to read words from.' },
  beats: { types: ['audio', 'video'], refusal: 'Beats come from a clip with sound.' },
}

/** Why the source can't serve as that input; null when it can. */
export function checkGraphicInput(
  input: GraphicInput,
  graphic: Pick<GraphicItem, 'id'>,
  source: TimelineItem,
): string | null {
  if (source.id === graphic.id) return 'A graphic cannot read itself.'
  const { types, refusal } = SOURCES[input]
  return types.includes(source.type) ? null : refusal
}

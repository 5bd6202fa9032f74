/** What a video is made of, in the order in which it is listed. */
export const STYLE_LANES = [
  'presenter',
  'footage',
  'pictures',
  'graphics',
  'titles',
  'captions',
  'voice',
  'music',
  'sounds',
] as const

export type StyleLane = (typeof STYLE_LANES)[number]

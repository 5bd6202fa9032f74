import type { TextIn } from '@/base/translate'
/** A frame that a new project can start from; its name stands under `projects.frames`. */
export interface FramePreset {
  id: Exclude<TextIn<'projects.frames'>, 'label'>
  width: number
  height: number
}

export const FRAME_PRESETS: readonly FramePreset[] = [
  { id: 'widescreen', width: 1920, height: 1080 },
  { id: 'vertical', width: 1080, height: 1920 },
  { id: 'square', width: 1080, height: 1080 },
  { id: 'portrait', width: 1080, height: 1350 },
  { id: 'cinema', width: 2560, height: 1080 },
  { id: 'uhd', width: 3840, height: 2160 },
]

export function findFramePreset(id: string | undefined): FramePreset | undefined {
  return FRAME_PRESETS.find((preset) => preset.id === id)
}

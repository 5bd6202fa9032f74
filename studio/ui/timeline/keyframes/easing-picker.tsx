import type { RowKey } from './key-rows'

export function EasingPicker(_props: { keyframe: RowKey | null }) {
  return null
}

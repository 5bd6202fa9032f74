import { type PointedTargetInput, PointedTargetStore } from '@/conversation/targets/pointed-targets'
import { openAssistant } from '@/ui/shell/editor/panel-layout'
import { editorRequestField } from './draft'

/** Pins it to the next message, which the person can write at once. */
export function pointAt(target: PointedTargetInput): void {
  PointedTargetStore.getState().point(target)
  openAssistant()
  requestAnimationFrame(() => editorRequestField.current?.focus())
}

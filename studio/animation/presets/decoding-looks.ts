import type { TextAnimator, TextChange, TextItem } from '@/document/records'
import { MAX_TEXT_CHANGES } from '@/document/records/text'
import { findPreset } from './catalogue'
import { decodeChangesForAnimator } from './decode-changes'

/**
 * The text's changes with those of its decoding looks worked out anew; nothing for a text without such a look. A
 * change that a person made ends them.
 */
export function regenerateDecodeChanges(item: TextItem, fps: number): TextChange[] | undefined {
  const animators = new Map<string, TextAnimator>()
  for (const animator of item.textAnimators ?? []) {
    const { source } = animator
    const { preset } = source ? findPreset(source.presetId) : {}
    const decodes = preset && 'decode' in preset && preset.decode
    if (source && decodes && !animators.has(source.applicationId))
      animators.set(source.applicationId, animator)
  }
  if (animators.size === 0) return undefined
  const kept = (item.textChanges ?? []).filter(({ source }) => !animators.has(source?.applicationId ?? ''))
  const end = Math.min(...kept.map(({ frame }) => frame))
  let room = MAX_TEXT_CHANGES - kept.length
  const decoded = [...animators.values()].flatMap((animator) => {
    const seed = animator.source?.options?.seed ?? 0
    const changes = decodeChangesForAnimator(item, animator, seed, fps, room) ?? []
    const own = changes.filter(({ frame }) => frame < end)
    room -= own.length
    return own
  })
  return [...kept, ...decoded].sort((a, b) => a.frame - b.frame)
}

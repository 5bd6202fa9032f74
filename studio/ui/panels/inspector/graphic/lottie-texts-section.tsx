/*
 * Finds the text layers of a Lottie animation and shows one editable field for each distinct text.
 * An effect loads the animation whenever its media, address or animation id changes, and puts the
 * texts it finds in state; rendering then lays the clip's own overrides over them. Typing only
 * previews an override, and a commit stores it on the clip, so the loaded animation keeps its own
 * words.
 */
import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import type { LottieItem } from '@/document/records'
import { type Fields, isRecord } from '@/document/values/stored-fields'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { useTranslate } from '@/ui/kit/use-translate'
import { cancelPreview, commitPatch, previewPatch } from '../property-edits'
import { PropertyRow, PropertySection } from '../property-rows'
import { LiveTextField } from './live-text-field'

/** Words of an animation, by the key of their override. */
interface TextLayer {
  /**
   * Overrides are stored under this key, so a change to how it is built would orphan those already
   * saved.
   */
  key: string
  label: string
  text: string
}

const log = createLogger('LottieTexts')
const TEXT_LAYER = 5

/** The words of an animation file, which each clip can change for itself. */
export function LottieTextsSection({ item }: { item: LottieItem }) {
  const translate = useTranslate()
  const layers = useTextLayers(item)
  if (layers.length === 0) return null
  // A patch carries the whole map, so the clip's other overrides have to be copied along.
  const withText = (key: string, text: string) => ({ ...item.textOverrides, [key]: text })
  return (
    <PropertySection title={translate('editor.textSection.text')}>
      {layers.map(({ key, label, text }) => (
        <PropertyRow key={key} label={label}>
          <LiveTextField
            label={label}
            value={item.textOverrides?.[key] ?? text}
            onLiveChange={(next) => previewPatch([item], () => ({ textOverrides: withText(key, next) }))}
            onCommit={(next) => commitPatch([item.id], () => ({ textOverrides: withText(key, next) }))}
            onCancel={() => cancelPreview([item.id])}
          />
        </PropertyRow>
      ))}
    </PropertySection>
  )
}

function useTextLayers({ mediaId, src, animationId }: LottieItem): readonly TextLayer[] {
  const [layers, setLayers] = useState<readonly TextLayer[]>([])
  useEffect(() => {
    // A slow read may end after the clip has changed; the cleanup clears this flag so that its
    // layers are dropped.
    let isCurrent = true
    const read = async () => {
      const { loadLottieAnimation } = await import('@/media/frames/lottie-renderer')
      // Without a media id, or when it resolves to nothing, the clip's own source is used; with
      // neither, the list becomes empty.
      const address = (mediaId && (await resolveMediaUrl(mediaId))) || src
      const animation = address && (await loadLottieAnimation(address, animationId))
      if (isCurrent) setLayers(animation ? textLayersOf(animation) : [])
    }
    read().catch((error) => log.warn('The words of an animation could not be read', { mediaId, error }))
    return () => {
      isCurrent = false
    }
  }, [mediaId, src, animationId])
  return layers
}

/** Layers that share a slot are one text. */
function textLayersOf({ layers }: Fields): TextLayer[] {
  const texts = new Map<string, TextLayer>()
  for (const [index, layer] of (Array.isArray(layers) ? layers : []).entries()) {
    const document = isRecord(layer) && layer.ty === TEXT_LAYER && isRecord(layer.t) ? layer.t.d : undefined
    if (!isRecord(document)) continue
    // Only the first text keyframe counts, so words that change over time appear as they start.
    const [first] = Array.isArray(document.k) ? document.k : []
    const text = isRecord(first) && isRecord(first.s) ? String(first.s.t ?? '') : ''
    // A slot named "title" gives "s:title"; a layer without a slot uses its index among all
    // layers, not just the text ones.
    const key = typeof document.sid === 'string' ? `s:${document.sid}` : String(index)
    // The first layer of a slot supplies label and text. An unnamed, empty layer at index 2 is
    // labelled "3".
    if (!texts.has(key)) texts.set(key, { key, label: String(layer.nm || text || index + 1), text })
  }
  return [...texts.values()]
}

/*
 * Shows which features of an animation file are left out and gives each of its texts a field, so
 * that a clip can have its own words. useLottieContents loads the file and draws both lists from
 * it, and textLayersOf collects the texts. Changes never touch the file: they are previewed and
 * committed as textOverrides on the clip, under the key that textLayersOf gave the text. Those
 * keys must therefore come out the same each time the file is read.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import type { LottieItem } from '@/document/records'
import type { Fields } from '@/document/values/stored-fields'
import { type LeftOut, listLayerNames } from '@/storage/intake/left-out'
import { lottieLosses } from '@/storage/intake/lottie-losses'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { useTranslate } from '@/ui/kit/use-translate'
import { cancelPreview, commitPatch, previewPatch } from '../property-edits'
import { PropertyRow, PropertySection } from '../property-rows'
import { LiveTextField } from './live-text-field'

/** Words of an animation, by the key of their override. */
interface TextLayer {
  key: string
  label: string
  text: string
}

interface LottieContents {
  texts: readonly TextLayer[]
  leftOut: readonly LeftOut[]
}

const log = createLogger('LottieSections')
const TEXT_LAYER = 5
/**
 * One shared object, so setting it again is no change for React.
 */
const NO_CONTENTS: LottieContents = { texts: [], leftOut: [] }

/** What of an animation file is not played, and its words, which each clip can change for itself. */
export function LottieSections({ item }: { item: LottieItem }) {
  const translate = useTranslate()
  const { texts, leftOut } = useLottieContents(item)
  // Keeps the overrides of the other texts, as the patch carries the whole record.
  const withText = (key: string, text: string) => ({ ...item.textOverrides, [key]: text })
  // A stored override comes before the file's own text, even if it was cleared to no letters.
  return (
    <>
      {leftOut.map(({ part, layers }) => (
        <p key={part} className="quobrix-inspector-note">
          {translate(`media.import.leftOut.${part}`, { layers: listLayerNames(layers) })}
        </p>
      ))}
      {texts.length > 0 && (
        <PropertySection title={translate('editor.textSection.text')}>
          {texts.map(({ key, label, text }) => (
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
      )}
    </>
  )
}

function useLottieContents({ mediaId, src, animationId }: LottieItem): LottieContents {
  const [contents, setContents] = useState(NO_CONTENTS)
  useEffect(() => {
    let isCurrent = true
    const read = async () => {
      const { readLottieFile } = await import('@/media/frames/lottie-renderer')
      // The library's address comes first; src serves when there is no media id or it leads to no
      // address.
      const address = (mediaId && (await resolveMediaUrl(mediaId))) || src
      const animation = address && (await readLottieFile(address, animationId))
      // Checked after both waits, so a file that is no longer shown cannot replace the contents of
      // the current one.
      if (!isCurrent) return
      // Without an address or an animation the lists are emptied, which removes those of the file
      // before.
      setContents(
        animation ? { texts: textLayersOf(animation), leftOut: lottieLosses(animation) } : NO_CONTENTS,
      )
    }
    read().catch((error) => log.warn('An animation could not be looked into', { mediaId, error }))
    return () => {
      isCurrent = false
    }
  }, [mediaId, src, animationId])
  return contents
}

/** Layers that share a slot are one text. */
function textLayersOf({ layers }: Fields): TextLayer[] {
  // A Map keeps the order of insertion, so the fields follow the order of the layers.
  const texts = new Map<string, TextLayer>()
  for (const [index, layer] of (Array.isArray(layers) ? layers : []).entries()) {
    // The file's shape is not taken for granted: a layer that is not text, or lacks the expected
    // records, is skipped.
    const document = isRecord(layer) && layer.ty === TEXT_LAYER && isRecord(layer.t) ? layer.t.d : undefined
    if (!isRecord(document)) continue
    // Only the first entry of the list is read, so a text that changes over time is shown with its
    // first words.
    const [first] = Array.isArray(document.k) ? document.k : []
    const text = isRecord(first) && isRecord(first.s) ? String(first.s.t ?? '') : ''
    // The prefix keeps a slot named 3 apart from the layer at index 3. The index counts all
    // layers, not just those with text.
    const key = typeof document.sid === 'string' ? `s:${document.sid}` : String(index)
    // The first layer of a slot supplies its label and text. Without a name the text is the label,
    // and without text the position: index 0 becomes 1.
    if (!texts.has(key)) texts.set(key, { key, label: String(layer.nm || text || index + 1), text })
  }
  return [...texts.values()]
}

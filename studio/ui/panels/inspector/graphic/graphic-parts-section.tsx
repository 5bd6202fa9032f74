/*
 * Lists the named parts of a graphic scene, with buttons to pick, hide and lock each one, and
 * opens PartEditor for the picked part. The parts themselves are read from the scene's content in
 * the background, while changes made by hand lie in item.parts by part id and are written through
 * partChanges. The pick is held in CanvasEditingStore and not in this component, so other code
 * that uses the store works with the same one.
 */
import type { GraphicPartOverride } from '@quobrix/agent-core/graphics/parts'
import { Lock, LockOpen } from 'lucide'
import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import type { GraphicPart } from '@/creation/graphics/scene-parts'
import type { GraphicItem } from '@/document/records'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { OffIcon, OnIcon, PropertySection } from '../property-rows'
import './graphic-parts-section.css'
import { partChanges } from './part-changes'
import { PartEditor } from './part-editor'

const log = createLogger('GraphicParts')

const LockedIcon = createIcon(Lock, 'LockedIcon')
const UnlockedIcon = createIcon(LockOpen, 'UnlockedIcon')

/** The named parts of a scene, changed by hand on top of its own animation. */
export function GraphicPartsSection({ item }: { item: GraphicItem }) {
  const translate = useTranslate()
  const parts = useSceneParts(item)
  // A pick that belongs to another graphic counts as none here.
  const pickedId = useStore(CanvasEditingStore, ({ editing }) =>
    editing?.kind === 'graphicPart' && editing.itemId === item.id ? editing.partId : null,
  )
  // Also the case until the first read of the parts has finished.
  if (parts.length === 0) return null
  // The picked id may name a part that this scene does not declare. Nothing is found then, and the
  // hint is shown in place of the editor.
  const picked = parts.find(({ id }) => id === pickedId)
  const textOf = (key: TextIn<'editor.graphicParts'>) => translate(`editor.graphicParts.${key}`)
  const pick = (partId: string) => {
    const { startEditing, stopEditing } = CanvasEditingStore.getState()
    // Pressing the picked part again ends the editing.
    if (partId === pickedId) stopEditing()
    else startEditing({ kind: 'graphicPart', itemId: item.id, partId })
  }
  // The key on PartEditor makes React build a new editor for each part, so local state is not
  // carried from one part to the next.
  return (
    <PropertySection title={textOf('title')}>
      <ul className="quobrix-graphic-parts" aria-label={textOf('title')}>
        {parts.map(({ id, label }) => {
          const override: GraphicPartOverride = item.parts?.[id] ?? {}
          // Hidden and locked are taken out so that the edited mark stands for other changes only:
          // { hidden: true } alone leaves no edits and shows no mark.
          const { hidden = false, locked = false, ...edits } = override
          // Both buttons commit null, not false, to switch their flag off.
          const { commit } = partChanges(item.id, id)
          return (
            <li key={id} data-hidden={hidden || undefined}>
              <button type="button" aria-pressed={id === pickedId} onClick={() => pick(id)}>
                {label}
                {Object.keys(edits).length > 0 && (
                  <i role="img" aria-label={textOf('edited')} data-tooltip="" />
                )}
              </button>
              <IconButton
                label={textOf(hidden ? 'show' : 'hide')}
                icon={hidden ? OffIcon : OnIcon}
                onClick={() => commit({ hidden: hidden ? null : true })}
              />
              <IconButton
                label={textOf(locked ? 'unlock' : 'lock')}
                icon={locked ? LockedIcon : UnlockedIcon}
                onClick={() => commit({ locked: locked ? null : true })}
              />
            </li>
          )
        })}
      </ul>
      {picked ? (
        <PartEditor key={picked.id} item={item} part={picked} />
      ) : (
        <p className="quobrix-effects-empty">{textOf('hint')}</p>
      )}
    </PropertySection>
  )
}

/** Those that the page of the scene declares; read anew for each revision. */
function useSceneParts({ scene }: GraphicItem): readonly GraphicPart[] {
  const [parts, setParts] = useState<readonly GraphicPart[]>([])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a revision never changes.
  useEffect(() => {
    // A slow read of an earlier revision must not replace the parts of the current one. The effect
    // depends on the ids and not on the scene object, so a new object with the same revision is
    // not read again.
    let isCurrent = true
    const read = async () => {
      try {
        // Loaded inside the try, so a failure to load the module is logged like a failure to read
        // the scene.
        const { graphicSceneParts } = await import('@/creation/graphics/scene-content')
        const found = await graphicSceneParts({ scene })
        if (isCurrent) setParts(found.parts)
      } catch (error) {
        // The list keeps what it held before, which is nothing if this was the first read.
        log.warn('The parts of a scene could not be read', { revision: scene.revision, error })
      }
    }
    void read()
    return () => {
      isCurrent = false
    }
  }, [scene.projectId, scene.revision])
  return parts
}

import { listPresets } from '@/animation/presets/catalogue'
import { applyTransitionPreset } from '@/animation/presets/transition-presets'
import { notices } from '@/base/notices'
import type { translate as Translate } from '@/base/translate'
import { useTimelineStore } from '@/document/core/timeline-store'
import { transitionDefinitions } from '@/document/core/transition-catalogue'
import type { DraggedTransition } from '@/editing/interaction/media-drag'
import { transitionDescription, transitionName } from '@/locales/catalogue-names'
import { dropTransition, transitionPlaceAtPlayhead } from '@/ui/timeline/drops/transition-drop'
import type { LibraryEntry } from './library-entry'

/** Before the id of a look of the catalogue. */
export const TRANSITION_LOOK = 'transition-look:'

/** Need a composition or a shader of the project. */
const WITHOUT_TILE: ReadonlySet<string> = new Set(['composition', 'shader'])

/** Tuned ones by their energy, then every look with its usual settings. */
export function transitionEntries(translate: typeof Translate): LibraryEntry[] {
  const presets = listPresets({ library: 'transition' }).map((preset): LibraryEntry => {
    const { id, labelKey, energy, presentation, direction, parameters, easing, tags, aliases = [] } = preset
    return {
      id,
      label: translate(`editor.motionPresets.items.${labelKey}`),
      group: translate(`presets.transitionEnergy.${energy}`),
      words: [labelKey, ...tags, ...aliases],
      picture: {
        kind: 'transition',
        ...{ presentationId: presentation, direction, properties: parameters, easing },
      },
      ...atCut(translate, {
        presentation,
        setAt({ leftClipId, rightClipId }) {
          const { fps } = useTimelineStore.getState()
          const result = applyTransitionPreset({ leftClipId, rightClipId, presetId: id }, fps)
          return result.status === 'applied' ? result.transitionId : undefined
        },
      }),
    }
  })
  const looks = transitionDefinitions
    .filter(({ id }) => !WITHOUT_TILE.has(id))
    .map((definition): LibraryEntry => {
      const { id, label, category, directions } = definition
      const direction = directions?.[0]
      return {
        id: TRANSITION_LOOK + id,
        label: transitionName(definition),
        description: transitionDescription(definition),
        words: [label],
        group: translate(`editor.transitions.category.${category}`),
        picture: { kind: 'transition', presentationId: id, direction },
        ...atCut(translate, { presentation: id, ...(direction && { direction }) }),
      }
    })
  return [...presets, ...looks]
}

/** What a transition's tile does: pressed, it goes to the cut that is meant; dragged, to the one it is dropped at. */
export function atCut(
  translate: typeof Translate,
  transition: DraggedTransition,
): Pick<LibraryEntry, 'add' | 'drag'> {
  return {
    add() {
      const place = transitionPlaceAtPlayhead(transition)
      if (place) dropTransition(place, transition)
      else notices.warning(translate('library.noCut'))
    },
    drag: { transition },
  }
}

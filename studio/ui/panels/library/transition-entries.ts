/*
 * Builds the transition entries of the library from the person's saved presets, the preset
 * catalogue and the plain looks, joined in that order. Each gets a picture for its tile and,
 * through atCut, what a press and a drag do. Settings that depend on the frame rate are passed as
 * functions of fps, so they are worked out when a rate is given and not while the list is built.
 */
import { listPresets } from '@/animation/presets/catalogue'
import { clampPresetDuration } from '@/animation/presets/transition-presets'
import type { Translate } from '@/base/translate'
import { transitionDefinition, transitionDefinitions } from '@/document/core/transition-catalogue'
import type { DraggedTransition } from '@/editing/interaction/media-drag'
import { transitionDescription, transitionName } from '@/locales/catalogue-names'
import { dropTransition, tellNoCut, transitionPlacesAtPlayhead } from '@/ui/timeline/drops/transition-drop'
import {
  isTransitionOfProject,
  type SavedTransition,
  TransitionPresetStore,
  transitionPresetSettings,
} from '../presets/transition-preset-store'
import type { LibraryEntry } from './library-entry'

/** Before the id of a look of the catalogue. */
export const TRANSITION_LOOK = 'transition-look:'

/** Those that the person saved, tuned ones by their energy, then every look with its usual settings. */
export function transitionEntries(translate: Translate, saved: readonly SavedTransition[]): LibraryEntry[] {
  // Only these entries carry a saved record, without which a tile does not turn into a name field.
  // The store itself serves as the list that renames and removes.
  const own = saved.map((preset): LibraryEntry => {
    const { id, name, look } = preset
    const { presentation, direction, properties, easing } = look
    return {
      id,
      label: name,
      group: translate('library.saved'),
      picture: { kind: 'transition', presentationId: presentation, direction, properties, easing },
      ...atCut({ presentation, settings: (fps) => transitionPresetSettings(preset, fps) }),
      saved: { id, name, list: TransitionPresetStore.getState() },
    }
  })
  const presets = listPresets({ library: 'transition' }).map((preset): LibraryEntry => {
    // A preset may have no aliases; the empty default keeps the spread into words from failing.
    const { id, labelKey, energy, presentation, direction, parameters, easing, tags, aliases = [] } = preset
    return {
      id,
      label: translate(`editor.motionPresets.items.${labelKey}`),
      group: translate(`presets.transitionEnergy.${energy}`),
      words: [labelKey, ...tags, ...aliases],
      picture: {
        kind: 'transition',
        presentationId: presentation,
        direction,
        properties: parameters,
        easing,
      },
      ...atCut({
        presentation,
        // Relies on the preset naming a transition of the catalogue. A wrong name would not show
        // while the list is built, only when the settings are asked for.
        settings: (fps) => clampPresetDuration(preset, transitionDefinition(presentation)!, { fps }).patch,
      }),
    }
  })
  // The prefix on these ids keeps a look apart from a preset of the same id in the joined list.
  const looks = transitionDefinitions
    .filter(({ id }) => !isTransitionOfProject(id))
    .map((definition): LibraryEntry => {
      const { id, label, category, directions } = definition
      // The first direction listed is the one used. A look without directions gets none, and the
      // spread below then leaves the key out altogether.
      const direction = directions?.[0]
      return {
        id: TRANSITION_LOOK + id,
        label: transitionName(definition),
        description: transitionDescription(definition),
        words: [label],
        group: translate(`editor.transitions.category.${category}`),
        picture: { kind: 'transition', presentationId: id, direction },
        ...atCut({ presentation: id, ...(direction && { direction }) }),
      }
    })
  return [...own, ...presets, ...looks]
}

/** What a transition's tile does: pressed, it goes to the cuts that are meant; dragged, to the one it is dropped at. */
export function atCut(transition: DraggedTransition): Pick<LibraryEntry, 'add' | 'drag'> {
  return {
    add() {
      // Looked up at the press, so it is the playhead's position at that moment that counts, not
      // the one when the tile was built.
      const places = transitionPlacesAtPlayhead(transition)
      // With no cut to go to, the person is told so and the timeline stays as it is.
      if (places.length > 0) dropTransition(places, transition)
      else tellNoCut()
    },
    drag: { transition },
  }
}

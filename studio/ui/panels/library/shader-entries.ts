/*
 * Loads the shaders that come with the app and turns them into library entries. A component gets
 * the list from useShaderLibrary and passes it to shaderEntries, which adds translated texts, a
 * picture and the actions for the shader's kind. Transitions go to cuts, generators become a
 * layer, and the rest change clips or all that lies below a new layer.
 */
import { useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import { type Translate, translateOr } from '@/base/translate'
import type { LibraryShader } from '@/gpu/records'
import { loadShaderLibrary } from '@/gpu/shaders/shader-library'
import { libraryShaderTexts } from '@/locales/catalogue-names'
import type { LibraryEntry } from './library-entry'
import {
  addLibraryShaderLayer,
  applyLibraryShader,
  canTakeShader,
  setLibraryTransition,
} from './library-shaders'
import { selectedClips } from './selected-clips'
import { atCut } from './transition-entries'

const log = createLogger('ShaderLibrary')

/** The shaders that come with the app; `entries` is null until they are here. */
export function useShaderLibrary(enabled = true): {
  entries: readonly LibraryShader[] | null
  failed: boolean
  retry(): void
} {
  const [entries, setEntries] = useState<readonly LibraryShader[] | null>(null)
  const [failed, setFailed] = useState(false)
  useEffect(() => {
    // A failure stops further attempts until retry clears it, which runs this effect again.
    // Without that check, setting failed would itself start the next load.
    if (!enabled || entries || failed) return
    // Set when the component goes or a dependency changes, so a late answer no longer touches the
    // state. A late error is still logged.
    let isClosed = false
    loadShaderLibrary().then(
      (loaded) => !isClosed && setEntries(loaded),
      (error) => {
        log.error('The shader library did not load', error)
        if (!isClosed) setFailed(true)
      },
    )
    return () => {
      isClosed = true
    }
  }, [enabled, entries, failed])
  return { entries, failed, retry: () => setFailed(false) }
}

export function shaderEntries(translate: Translate, shaders: readonly LibraryShader[]): LibraryEntry[] {
  return shaders.map((shader): LibraryEntry => {
    const { id, category, kind } = shader
    // The label is translated, so the shader's own name is kept among the words below.
    const { name, description } = libraryShaderTexts(shader)
    return {
      id: `shader:${id}`,
      label: name,
      group: translate('shaderLibrary.section', {
        category: translateOr(`shaderLibrary.categories.${category}`, category),
      }),
      description: `${description} ${translate('shaderLibrary.credit')}`,
      words: [shader.name, category, 'shader'],
      picture: {
        kind: 'file',
        src: `/shader-library/${id}.webp`,
        ...(kind === 'transition' && { transition: shader }),
      },
      ...actionsOf(shader, kind),
    }
  })
}

function actionsOf(shader: LibraryShader, kind: LibraryShader['kind']): Pick<LibraryEntry, 'add' | 'drag'> {
  if (kind === 'transition') {
    return atCut({ presentation: 'shader', setAt: (places) => setLibraryTransition(shader, places) })
  }
  // It needs no clip to work on, so there is nothing to drag it to, and a press puts the layer at
  // the playhead.
  if (kind === 'generator') return { add: () => addLibraryShaderLayer(shader) }
  return {
    add() {
      const itemIds = selectedClips().map(({ id }) => id)
      // The first call answers false for an empty selection or one of audio alone, and has changed
      // nothing by then, so the layer is the only step made.
      if (!applyLibraryShader(shader, itemIds)) applyLibraryShader(shader, 'layer')
    },
    drag: {
      library: { clip: { takes: canTakeShader, drop: ({ id }) => void applyLibraryShader(shader, [id]) } },
    },
  }
}

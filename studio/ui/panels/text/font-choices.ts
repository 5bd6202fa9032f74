import { useMemo, useSyncExternalStore } from 'react'
import { fontCatalogue } from '@/text/fonts/catalogue'
import { fontLoadGeneration, subscribeFontFamiliesLoaded } from '@/text/fonts/load-notices'
import { embeddedFontFaces } from '@/text/fonts/project-faces'

/** The families that the project embeds, then those of the catalogue. */
export function useFontChoices(): { value: string; label: string }[] {
  const generation = useSyncExternalStore(subscribeFontFamiliesLoaded, () => fontLoadGeneration())
  // biome-ignore lint/correctness/useExhaustiveDependencies: imported families come in with their faces.
  return useMemo(() => {
    const embedded = new Set(embeddedFontFaces().map(({ family }) => family))
    return [
      ...Array.from(embedded, (family) => ({ value: family, label: family })),
      ...fontCatalogue.filter(({ value }) => !embedded.has(value)),
    ]
  }, [generation])
}

import { useMemo, useSyncExternalStore } from 'react'
import { fontCatalogue } from '@/text/fonts/catalogue'
import { fontLoadGeneration, subscribeFontFamiliesLoaded } from '@/text/fonts/load-notices'
import { embeddedFontFaces } from '@/text/fonts/project-faces'

/** The families that the project embeds, then those of the catalogue. */
export function useFontChoices(): [family: string, name: string][] {
  const generation = useSyncExternalStore(subscribeFontFamiliesLoaded, () => fontLoadGeneration())
  // biome-ignore lint/correctness/useExhaustiveDependencies: imported families come in with their faces.
  return useMemo(() => {
    const names = new Map(embeddedFontFaces().map(({ family }) => [family, family]))
    for (const { value, label } of fontCatalogue) if (!names.has(value)) names.set(value, label)
    return [...names]
  }, [generation])
}

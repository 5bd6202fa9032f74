import { Suspense, useState } from 'react'
import type { LibraryCategory } from './panel-tabs'
import { sidePanel } from './places'

interface LibraryCategorySectionsProps {
  shown: LibraryCategory
  /** The library stands in the side panel. */
  active: boolean
}

/** A category that was shown once stays as it was left while another one is on the screen. */
export function LibraryCategorySections({ shown, active }: LibraryCategorySectionsProps) {
  const [visited, setVisited] = useState<readonly LibraryCategory[]>([])
  if (active && !visited.includes(shown)) setVisited([...visited, shown])
  return visited.map((category) => {
    const Content = sidePanel('library', category)
    const isShown = active && category === shown
    return (
      <div
        key={category}
        className="quobrix-library-category"
        data-create-tool={category}
        hidden={!isShown}
        inert={!isShown}
      >
        <Suspense>{Content && <Content active={isShown} />}</Suspense>
      </div>
    )
  })
}

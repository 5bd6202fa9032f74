/*
 * Keeps a preview of the dragged entries ready while the pointer moves. Priming starts an
 * asynchronous build, whose result lands in a ref that can be read without a render. One session
 * object marks the build that still counts, so a result that arrives after a clear or after
 * priming other entries is dropped. The hook ties one such preview to a component and clears it on
 * unmount.
 */
import { useEffect, useRef, useState } from 'react'

export interface ExternalDragPreview<Entry, Preview> {
  externalPreviewItemsRef: { current: readonly Preview[] | null }
  lastDragFrameRef: { current: number }
  /** Builds the preview of other entries than before. */
  primeExternalPreviewEntries(entries: readonly Entry[]): void
  clearExternalPreviewSession(): void
}

interface ExternalDragOptions<Entry, Preview> {
  keyOf(entry: Entry): string
  buildPreview(entries: readonly Entry[]): Promise<readonly Preview[]>
  onError(error: unknown): void
}

/** What is dragged in from outside the page: its preview is built once, however often the pointer moves. */
export function createExternalDragPreview<Entry, Preview>({
  keyOf,
  buildPreview,
  onError,
}: ExternalDragOptions<Entry, Preview>): ExternalDragPreview<Entry, Preview> {
  const externalPreviewItemsRef: { current: readonly Preview[] | null } = { current: null }
  let session: { key: string } | null = null

  return {
    externalPreviewItemsRef,
    lastDragFrameRef: { current: 0 },
    primeExternalPreviewEntries(entries) {
      const key = JSON.stringify(entries.map(keyOf))
      // Holds for a build that is still pending as well as for one that is done. The order of the
      // entries is part of the key.
      if (session?.key === key) return
      const started = { key }
      session = started
      externalPreviewItemsRef.current = null
      buildPreview(entries).then(
        (items) => {
          // Compares the object and not its key: after A, a clear and A again, the first build has
          // an equal key but no longer counts.
          if (session === started) externalPreviewItemsRef.current = items
        },
        (error) => {
          if (session !== started) return
          // Forgets the key, so that priming the same entries again starts a new build.
          session = null
          onError(error)
        },
      )
    },
    clearExternalPreviewSession() {
      session = null
      externalPreviewItemsRef.current = null
    },
  }
}

/** The same for as long as the view is shown. */
export function useExternalDragPreview<Entry, Preview>(
  options: ExternalDragOptions<Entry, Preview>,
): ExternalDragPreview<Entry, Preview> {
  const latest = useRef(options)
  // Runs after each render, so that the preview, which is created only once, calls the newest
  // callbacks.
  useEffect(() => {
    latest.current = options
  })
  const [preview] = useState(() =>
    createExternalDragPreview<Entry, Preview>({
      keyOf: (entry) => latest.current.keyOf(entry),
      buildPreview: (entries) => latest.current.buildPreview(entries),
      onError: (error) => latest.current.onError(error),
    }),
  )
  useEffect(() => preview.clearExternalPreviewSession, [preview])
  return preview
}

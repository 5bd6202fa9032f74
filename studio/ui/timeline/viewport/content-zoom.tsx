import {
  createContext,
  type ReactNode,
  startTransition,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { PIXELS_PER_SECOND_AT_LEVEL_1 } from './scale'

/** A zoom gesture raises the generation: what was on its way for the old one no longer counts. */
interface ContentScale {
  generation: number
  pixelsPerSecond: number
}

const ContentScaleContext = createContext(PIXELS_PER_SECOND_AT_LEVEL_1)

/** The scale at which the content of clips is laid out. It trails the zoom, so that a gesture stays smooth. */
export function useContentPixelsPerSecond(): number {
  return useContext(ContentScaleContext)
}

export function ContentZoomProvider({ children }: { children: ReactNode }) {
  const [applied, setApplied] = useState<ContentScale>(() => ({
    generation: 0,
    pixelsPerSecond: TimelineZoomStore.getState().contentPixelsPerSecond,
  }))
  const committed = useRef(applied)
  const pending = useRef<ContentScale | null>(null)

  useLayoutEffect(() => {
    committed.current = applied
    if (pending.current === applied) pending.current = null
  }, [applied])

  useEffect(() => {
    const follow = () => {
      const { contentPixelsPerSecond, isZoomInteracting } = TimelineZoomStore.getState()
      const { generation, pixelsPerSecond } = committed.current
      if (isZoomInteracting) {
        if (!pending.current) return
        pending.current = null
        setApplied({ generation: generation + 1, pixelsPerSecond })
        return
      }
      if (contentPixelsPerSecond === (pending.current ?? committed.current).pixelsPerSecond) return
      const next = { generation, pixelsPerSecond: contentPixelsPerSecond }
      pending.current = next
      startTransition(() => setApplied((last) => (last.generation > next.generation ? last : next)))
    }
    follow()
    return TimelineZoomStore.subscribe(follow)
  }, [])

  return (
    <ContentScaleContext.Provider value={applied.pixelsPerSecond}>{children}</ContentScaleContext.Provider>
  )
}

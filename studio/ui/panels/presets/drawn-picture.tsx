import { useEffect, useState } from 'react'
import { useElement } from '@/base/use-element'
import { queuePreview } from './preview-queue'

interface DrawnPictureProps {
  /** The same name is the same picture, on every tile that shows it. */
  name: string
  draw(): Promise<Blob>
}

/** Addresses of what was drawn; small pictures, kept as long as the page. */
const pictures = new Map<string, string>()

/** A still that is drawn once its place comes into view. */
export function DrawnPicture({ name, draw }: DrawnPictureProps) {
  const image = useElement<HTMLImageElement>()
  const [, drawAgain] = useState(0)
  const isDrawn = pictures.has(name)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the name stands for what is drawn.
  useEffect(() => {
    if (isDrawn) return
    let wish = new AbortController()
    const drawPicture = async () => {
      if (!pictures.has(name)) pictures.set(name, URL.createObjectURL(await draw()))
      drawAgain((count) => count + 1)
    }
    const observer = new IntersectionObserver(([entry]) => {
      wish.abort()
      if (!entry?.isIntersecting) return
      wish = new AbortController()
      queuePreview(drawPicture, wish.signal)
    })
    observer.observe(image.current)
    return () => {
      wish.abort()
      observer.disconnect()
    }
  }, [name, isDrawn])
  return <img ref={image} src={pictures.get(name)} alt="" draggable={false} data-drawn={isDrawn} />
}

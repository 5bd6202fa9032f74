import { useEffect, useState } from 'react'
import { loadPortrait } from '@/creation/generation/presenters'
import './portrait.css'

/** By the address that the service gives; kept as long as the page. */
const pictures = new Map<string, Promise<string>>()

/** The face of a presenter. Only the account may see some of them, so a plain picture would stay empty. */
export function Portrait({ image }: { image: string }) {
  const [shown, setShown] = useState<{ image: string; url: string } | null>(null)
  useEffect(() => {
    let isShown = true
    openPicture(image).then(
      (url) => isShown && setShown({ image, url }),
      () => {},
    )
    return () => {
      isShown = false
    }
  }, [image])
  return (
    <span className="quobrix-portrait">
      {shown?.image === image && <img src={shown.url} alt="" draggable={false} />}
    </span>
  )
}

function openPicture(image: string): Promise<string> {
  const known = pictures.get(image)
  if (known) return known
  const opening = loadPortrait(image).then((picture) => URL.createObjectURL(picture))
  pictures.set(image, opening)
  opening.catch(() => pictures.delete(image))
  return opening
}

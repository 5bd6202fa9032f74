import { giveBackBytes, takeBytes } from '@/base/spare-bytes'
import { scalePlane } from '@/media/frames/plane-scaling'
import type { FilmEffect } from './film-effects'
import { mixFilms } from './film-mixing'

/** Pictures of the way, as many as the shader takes: each step doubles them. */
const STEPS = [1, 2, 4, 8]
const LAST = 15

/** The mean of a picture that fills the frame and of ever larger ones, up to the factor. */
export function rushing(factor: number): FilmEffect {
  return (planes, { width, height }) => {
    const box = { x: 0, y: 0, width, height }
    for (const step of factor > 1 ? STEPS : []) {
      const share = factor ** (-step / LAST)
      const part = { x: (1 - share) / 2, y: (1 - share) / 2, width: share, height: share }
      const larger = takeBytes(planes.length)
      let start = 0
      for (const unit of [1, 2, 2]) {
        const size = { width: width / unit, height: height / unit }
        const end = start + size.width * size.height
        const [source, target] = [planes, larger].map((data) => ({
          ...size,
          data: data.subarray(start, end),
        }))
        scalePlane(source!, target!, part)
        start = end
      }
      mixFilms({ planes, width, height }, { planes: larger, box, place: box, opacity: 0.5 })
      giveBackBytes(larger)
    }
  }
}

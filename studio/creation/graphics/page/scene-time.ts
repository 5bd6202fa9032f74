import { seededRandom } from '@/base/seeded-random'

/** Scene time in milliseconds, as the scene's scripts read it from every clock of the page. */
export interface SceneTime {
  milliseconds: number
}

/**
 * Makes the date, the page's timer, animation frames and random numbers follow scene time, so that each frame repeats
 * exactly, whichever page draws it.
 */
export function pinSceneTime(): SceneTime {
  const time: SceneTime = { milliseconds: 0 }
  const now = () => time.milliseconds
  const requestFrame = window.requestAnimationFrame.bind(window)
  window.requestAnimationFrame = (callback) => requestFrame(() => callback(now()))
  performance.now = now
  window.Date = new Proxy(Date, {
    construct: (target, values, newTarget) =>
      Reflect.construct(target, values.length === 0 ? [now()] : values, newTarget),
    apply: (target) => new target(now()).toString(),
    get: (target, key) => (key === 'now' ? now : Reflect.get(target, key)),
  })
  Math.random = randomByTime(now)
  return time
}

/** Begins anew at each moment, with other numbers. */
function randomByTime(now: () => number): () => number {
  let moment = now()
  let next = seededRandom(moment)
  return () => {
    if (now() !== moment) {
      moment = now()
      next = seededRandom(Math.round(moment * 1000))
    }
    return next()
  }
}

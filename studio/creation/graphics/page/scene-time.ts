/** Scene time in milliseconds, as the scene's scripts read it from every clock of the page. */
export interface SceneTime {
  milliseconds: number
}

/** Makes the date, the page's timer and animation frames tell scene time, so that each frame repeats exactly. */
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
  return time
}

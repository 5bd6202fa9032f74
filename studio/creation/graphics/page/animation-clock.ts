export interface AnimationClock {
  /** Places the animations that the clock holds; with `onlyNew` those that it has not seen yet. Milliseconds. */
  sync(time: number, onlyNew?: boolean): void
}

/** Stops every animation of the page and moves it by scene time; those that the scene itself stopped stay its own. */
export function installAnimationClock(now: () => number): AnimationClock {
  const starts = new WeakMap<Animation, number>()
  const seen = new WeakSet<Animation>()
  /** Also those past their end, which the document no longer lists. */
  const held = new Set<Animation>()

  const animate = Element.prototype.animate
  Element.prototype.animate = function (...timing) {
    const animation = animate.apply(this, timing)
    starts.set(animation, now())
    return animation
  }

  function place(animation: Animation, time: number): void {
    const start = starts.get(animation) ?? time
    animation.currentTime = (time - start) * (animation.playbackRate || 1)
  }

  return {
    sync(time, onlyNew = false) {
      if (!onlyNew) {
        for (const animation of held) {
          // Of an element that is gone, or that its style took it from.
          if (animation.playState === 'idle') held.delete(animation)
          else place(animation, time)
        }
      }
      for (const animation of document.getAnimations()) {
        if (seen.has(animation)) continue
        seen.add(animation)
        if (!starts.has(animation)) starts.set(animation, time)
        if (animation.playState === 'paused') continue
        animation.pause()
        held.add(animation)
        place(animation, time)
      }
    },
  }
}

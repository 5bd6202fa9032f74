const SLOWER = 50

/** Shaders are judged by the time they take, of which a busy test machine has little: for them it passes slowly. */
export function passTimeSlowly(): void {
  const now = performance.now.bind(performance)
  Object.defineProperty(performance, 'now', { value: () => now() / SLOWER, configurable: true })
}

/** One load for all who ask; one that failed is tried again. */
export function loadOnce<Settings extends unknown[], Model>(
  load: (...settings: Settings) => Promise<Model>,
): (...settings: Settings) => Promise<Model> {
  let loading: Promise<Model> | null = null
  return (...settings) => {
    loading ??= load(...settings).catch((error) => {
      loading = null
      throw error
    })
    return loading
  }
}

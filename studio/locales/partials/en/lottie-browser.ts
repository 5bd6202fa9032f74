/**
 * Texts for browsing Lottie animations and adding them to the assets. The `<license>` pair in
 * `attributionNote` marks the words that become a link, so a translation has to keep both tags
 * around them. The page field is made of two pieces: `goToPage` before the input and `ofTotal`
 * after it, as in "Page 3 of 12".
 */
export default {
  lottieBrowser: {
    tabLabel: 'Lottie',
    searchPlaceholder: 'Search animations',
    categories: {
      featured: 'Featured',
      popular: 'Popular',
      recent: 'Recent',
    },
    addToMedia: 'Add to Assets',
    added: 'Added',
    importFailed: 'Import failed. Click to try again.',
    by: 'by {{author}}',
    empty: 'No animation matches',
    error: 'The animations could not be loaded',
    retry: 'Try again',
    previous: 'Previous page',
    next: 'Next page',
    goToPage: 'Page',
    ofTotal: 'of {{total}}',
    attributionNote:
      'Free animations from LottieFiles under the <license>Lottie Simple License</license>. Please credit the creator when you publish.',
  },
}

/**
 * Japanese text for browsing and importing Lottie animations page by page. The <license> tags in
 * attributionNote enclose the words for a rendered element; keep the pair intact and translate
 * only around or between them.
 */
export default {
  lottieBrowser: {
    tabLabel: 'Lottie',
    searchPlaceholder: 'アニメーションを検索',
    categories: {
      featured: 'おすすめ',
      popular: '人気',
      recent: '新着',
    },
    addToMedia: 'アセットに追加',
    added: '追加済み',
    importFailed: '読み込めませんでした。クリックして再試行してください。',
    by: '作者：{{author}}',
    empty: '一致するアニメーションがありません',
    error: 'アニメーションを読み込めませんでした',
    retry: '再試行',
    previous: '前のページ',
    next: '次のページ',
    goToPage: 'ページ',
    ofTotal: '/ {{total}}',
    attributionNote:
      'LottieFilesの無料アニメーションです（<license>Lottie Simple License</license>）。公開するときは作者名を記載してください。',
  },
}

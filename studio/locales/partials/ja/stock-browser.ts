/**
 * Japanese text for searching Pexels and adding results to the timeline. In addToTimeline,
 * {{kind}} takes a word from kinds, giving ストック写真 42をタイムラインに追加 for photo 42.
 */
export default {
  stockBrowser: {
    search: 'Pexelsを検索',
    kind: '検索対象',
    videos: '動画',
    photos: '写真',
    kinds: {
      video: '動画',
      image: '写真',
    },
    addToTimeline: 'ストック{{kind}} {{id}}をタイムラインに追加',
    loading: '検索中…',
    empty: '見つかりませんでした',
    error: '検索できませんでした',
    more: 'さらに表示',
    credit: '動画と写真の提供：Pexels',
    adding: '「{{label}}」をタイムラインに追加中…',
    added: '「{{label}}」をタイムラインに追加しました',
  },
}

/**
 * Japanese text for AI models that run on the device: downloading, removing, and unloading from
 * memory. Removing and unloading differ: remove shows the {{size}} it deletes, while unload frees
 * a loaded model by {{name}}. The description promises that edits are not sent out, so it must
 * stay true to what the feature does.
 */
export default {
  localModels: {
    title: 'ローカル AI',
    downloadingTitle: 'AI をダウンロード中',
    description:
      'これらのモデルはこのデバイス上で素材を説明し、検索します。編集内容が外部に送信されることはありません。',
    models: {
      lfm: {
        label: 'ビデオの理解',
        purpose: 'サンプルフレームの説明',
      },
      clip: {
        label: 'ビジュアル検索',
        purpose: '関連する素材を検索',
      },
      minilm: {
        label: 'テキスト検索',
        purpose: '関連する説明を検索',
      },
    },
    ready: '準備完了',
    checking: '確認中…',
    download: '{{size}} をダウンロード',
    remove: '{{size}}を削除',
    stop: '停止',
    hide: 'バックグラウンドで続行',
    done: '完了',
    automatic: '新しい素材を自動で説明',
    loaded: '読み込み済みのモデル',
    unload: '{{name}} を解放',
    unloadAll: 'すべて解放',
    states: {
      loading: '読み込み中',
      downloading: 'ダウンロード中',
      preparing: '準備中',
      ready: '準備完了',
      running: '実行中',
      error: '失敗',
    },
  },
}

/**
 * Adds Japanese text for the editor's outer parts: shortcuts, job notices, the empty project, the
 * 3D scene, maintenance and level meters. Several top-level names also occur in sibling Japanese
 * files, with different keys beneath them, so they need a merge in depth. Seven private constants
 * meet in the default export.
 */
const account = { tabs: { keyboard: 'キーボード' } }

/**
 * Shortcut settings live under projects.settings.hotkeys, and that nesting is the lookup path. The
 * taken text needs both the keys and the command that holds them: "K" and "再生" give
 * "Kはすでに「再生」に割り当てられています。".
 */
const projects = {
  settings: {
    hotkeys: {
      search: 'コマンドとキーを検索',
      import: 'プリセットを読み込む…',
      importFailed: '「{{name}}」を読み込めませんでした',
      importFailedHint: 'JSON形式のキーボードショートカットのファイルを選んでください。',
      resetAll: 'すべてリセット',
      groups: 'グループ',
      all: 'すべてのコマンド',
      noMatches: '一致するコマンドはありません。',
      pressKey: '新しいキーを押してください…',
      reset: '{{name}}をリセット',
      clear: '{{name}}のキーを外す',
      taken: '{{keys}}はすでに「{{name}}」に割り当てられています。',
      replace: '置き換える',
      keyboardHint:
        'キーを押すとそのコマンドが見つかります。修飾キーを押すと、組み合わせたときの働きが表示されます。',
      sections: {
        project: 'プロジェクト',
        view: '表示',
        playback: '再生',
        tools: 'ツールとタイムライン',
        editing: '編集',
        markers: 'マーカーと範囲',
        keyframes: 'キーフレーム',
      },
    },
  },
}

/**
 * These keys do not overlap with those in background-tasks.ts, and a duplicate would let one text
 * override the other. The readyNotAdded text separates a finished job from one whose result also
 * reached the project.
 */
const backgroundTasks = {
  neverReached: 'この処理はQuobrixに届かなかったため、料金は発生していません。',
  readyTitle: '{{title}}の準備ができました',
  readyNotAdded: '{{title}}の準備はできましたが、追加できませんでした',
  keepsTrying: 'このプロジェクトを開いている間、Quobrixが再試行を続けます。',
  openProject: '追加するには、そのプロジェクトを開いてください。',
  savedToAssets: 'このプロジェクトのアセットに保存しました。',
}

const editor = {
  emptyProject: { title: '編集を始める', addMedia: 'メディアを追加', addText: 'テキストを追加' },
  panels: { layers: 'レイヤー' },
  layerTree: { empty: 'レイヤーはまだありません。' },
  canvasPanel: {
    controls: 'コントロール',
    renameControl: '{{name}}の名前を変更',
    scene3d: {
      title: '3Dシーン',
      exposure: '露出',
      toneMapping: {
        title: 'トーンマッピング',
        none: 'なし',
        aces: 'ACES',
        agx: 'AgX',
        neutral: 'ニュートラル',
      },
      defaultLighting: { title: 'ライト', studio: 'スタジオ', none: 'なし' },
      shadowQuality: { title: '影', low: '低', medium: '中', high: '高' },
      bloom: {
        title: 'ブルーム',
        hint: 'シーンの明るい部分が光ります。',
        intensity: '強さ',
        threshold: 'しきい値',
        radius: '半径',
      },
      ambientOcclusion: {
        title: 'オクルージョン',
        hint: '隅や物が接する部分が暗くなります。',
        intensity: '強さ',
        radius: '半径',
      },
    },
  },
}

/**
 * The three outcome texts put the action's own label first, so clearing caches successfully gives
 * "キャッシュを消去：完了". Action labels therefore have to read well before a colon.
 */
const settings = {
  maintenance: {
    title: 'メディアの手入れ',
    clearCaches: 'キャッシュを消去',
    clearProxies: 'プロキシを削除',
    regenerateThumbnails: 'サムネールを作り直す',
    success: '{{action}}：完了',
    partial: '{{action}}：一部完了',
    failure: '{{action}}：失敗',
  },
}

const player = { outputLevel: '出力レベル' }

const timeline = { trackHeader: { level: 'レベル', resetWidth: '幅をリセット' } }

/**
 * A group declared above reaches callers only if it is listed here.
 */
export default { account, projects, backgroundTasks, editor, settings, player, timeline }

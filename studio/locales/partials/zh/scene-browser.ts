/**
 * Simplified Chinese text for searching scenes by words, meaning, picture or color. Signals and
 * hints share the same five keys: a short badge and its explanation, to be kept in step. The
 * empty-state prefixes are sentence fragments that need something placed after them;
 * noCaptionsSuffix starts with a comma because it continues the sentence. With current 3 and total
 * 12, the indexing banner ends in “3/12”.
 */
export default {
  sceneBrowser: {
    open: '搜索场景',
    close: '返回素材',
    results: '场景',
    swatch: '这种颜色的场景',
    mode: {
      label: '搜索方式',
      keyword: '词语',
      semantic: '含义',
    },
    signals: {
      keyword: '词语',
      text: '含义',
      visual: '画面',
      palette: '颜色',
      top: '最佳',
    },
    hints: {
      keyword: '描述中有这些词',
      text: '描述的意思相近',
      visual: '画面与之相似',
      palette: '画面中有这种颜色',
      top: '最佳匹配',
    },
    banners: {
      downloadingSemanticModel: '正在下载搜索模型…',
      indexingCaptions: '正在为描述建立索引 · {{current}}/{{total}}',
      reanalyzing: '正在重新分析 <strong>{{label}}</strong>…',
    },
    counts: {
      clip_one: '{{count}} 个片段',
      clip_other: '{{count}} 个片段',
    },
    scope: {
      scopedTo: '在“{{name}}”中搜索',
      scopedToAll: '在所有素材中搜索',
      allMedia: '所有素材',
    },
    view: {
      list: '列表',
      grid: '网格',
    },
    empty: {
      noMatchesTitle: '没有匹配的场景',
      noMatchesPrefix: '换个说法试试，或搜索',
      noCaptionsTitle: '还没有可搜索的场景',
      noCaptionsPrefix: '在片段上选择',
      noCaptionsSuffix: '，即可描述其画面内容。',
    },
    analyze: {
      title: '用 AI 描述',
    },
  },
}

/**
 * Holds the Chinese messages for undo and redo across timelines. shaders-p2.ts carries the same
 * six texts, so both must change together.
 */
export default {
  timelineHistory: {
    undoRefused:
      '无法继续撤销。在此步骤之后，“{{timeline}}”中的一项更改影响了这条时间线。请先在那里撤销该更改。',
    redoRefused:
      '无法继续重做。在撤销此步骤之后，“{{timeline}}”中的一项更改影响了这条时间线。请先在那里撤销该更改。',
    undoOver: '已撤销。之后在“{{timeline}}”中所做的一项更改已无法在那里撤销，因此在这里一并撤销。',
    redoOver: '已重做。撤销此步骤之后，在“{{timeline}}”中所做的一项更改已无法在那里撤销，现由此步骤取代。',
    mainTimeline: '主时间线',
    anotherTimeline: '已删除的时间线',
  },
}

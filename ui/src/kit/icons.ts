// The icons that pages use, by name.
const files = import.meta.glob<string>(
  '../../../node_modules/lucide-static/icons/{align-center-horizontal,align-center-vertical,align-end-horizontal,align-end-vertical,align-horizontal-distribute-center,align-start-horizontal,align-start-vertical,align-vertical-distribute-center,arrow-down-to-line,arrow-left,arrow-up,arrow-up-to-line,audio-lines,bot,captions,chart-no-axes-column,check,chevron-down,chevron-right,circle,circle-alert,circle-dashed,clapperboard,code,component,copy,diamond,download,ellipsis,external-link,eye,eye-off,file,film,flip-horizontal-2,flip-vertical-2,fold-vertical,folder,folder-open,frame,gallery-vertical-end,grid-3x3,grip-vertical,group,hand,hexagon,history,house,image,layers,layout-template,link,lock,lock-open,magnet,minus,mouse-pointer-2,move,move-horizontal,move-up-right,move-vertical,music,palette,panel-left,paperclip,pause,pen-tool,pencil,pin,play,plus,redo-2,repeat,rows-2,ruler,save,scissors,search,settings,shapes,skip-back,skip-forward,sparkles,spline,square,square-pen,star,step-back,step-forward,strikethrough,text-align-center,text-align-end,text-align-start,trash-2,triangle-alert,type,underline,undo-2,volume-2,volume-x,wrench,x}.svg',
  { query: '?raw', import: 'default', eager: true },
)

export const icons: Record<string, string> = Object.fromEntries(
  Object.entries(files).map(([path, text]) => [
    path.slice(path.lastIndexOf('/') + 1, -4),
    text.slice(text.indexOf('>', text.indexOf('<svg')) + 1, text.lastIndexOf('</svg>')).replace(/\s*\n\s*/g, ''),
  ]),
)

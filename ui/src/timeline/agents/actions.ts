// Looks up what a tool's `action` does. An unknown one is refused with a list of all actions.
export function actionOf<T>(does: Readonly<Record<string, T>>, action: string): T {
  if (Object.hasOwn(does, action)) return does[action]!
  throw new Error(`모르는 action 이에요: ${action}. 쓸 수 있는 것: ${Object.keys(does).join(' · ')}`)
}

export function isWaylandSession({ XDG_SESSION_TYPE, WAYLAND_DISPLAY }: NodeJS.ProcessEnv): boolean {
  return XDG_SESSION_TYPE ? XDG_SESSION_TYPE.toLowerCase() === 'wayland' : Boolean(WAYLAND_DISPLAY);
}

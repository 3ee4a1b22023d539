import { useEffect, useEffectEvent, useState } from 'react';
import { prefersReducedMotion } from '../kit/media.ts';
import { LaunchLogo } from './LaunchLogo.tsx';
import './launch.css';

/** When each phase begins, and last of all the end. */
const PHASES = [
  [1, 120],
  [2, 400],
  ['end', 1000],
] as const;
const CALM_PHASES = [
  [2, 150],
  ['end', 500],
] as const;

/** The client's mark opens onto the app, once in every start. */
export function LaunchAnimation({ onFinished }: { onFinished: () => void }) {
  const [phase, setPhase] = useState(0);
  const finish = useEffectEvent(onFinished);
  useEffect(() => {
    const timers = (prefersReducedMotion() ? CALM_PHASES : PHASES).map(([next, time]) =>
      setTimeout(() => (next === 'end' ? finish() : setPhase(next)), time),
    );
    return () => timers.forEach(clearTimeout);
  }, []);
  return (
    <div className="intro-launch q-force-dark" data-phase={phase} aria-hidden="true">
      <div className="intro-launch__backdrop" />
      <LaunchLogo />
    </div>
  );
}

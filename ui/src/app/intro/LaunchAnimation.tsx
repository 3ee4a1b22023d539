import { useEffect, useEffectEvent, useState } from 'react';
import { prefersReducedMotion } from '../kit/media.ts';
import { LaunchLogo } from './LaunchLogo.tsx';
import './launch.css';

/** The phases of the animation, and the times at which they start. */
const PHASES = [
  [1, 120],
  [2, 400],
  ['end', 1000],
] as const;
const REDUCED_MOTION_PHASES = [
  [2, 150],
  ['end', 500],
] as const;

/** The client's logo, which is shown once at every start and then reveals the page. */
export function LaunchAnimation({ onFinished }: { onFinished: () => void }) {
  const [phase, setPhase] = useState(0);
  const finish = useEffectEvent(onFinished);
  useEffect(() => {
    const timers = (prefersReducedMotion() ? REDUCED_MOTION_PHASES : PHASES).map(([next, time]) =>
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

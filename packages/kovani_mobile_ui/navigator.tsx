import Box from '@mui/material/Box';
import Dialog, { type DialogProps } from '@mui/material/Dialog';
import Portal from '@mui/material/Portal';
import Slide, { type SlideProps } from '@mui/material/Slide';
import {
  Activity,
  type ComponentType,
  type CSSProperties,
  createContext,
  type ReactElement,
  type ReactNode,
  use,
  useCallback,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { BackButton } from './back-button.ts';
import { doubleTap, useGoneButton } from './gone-button.ts';

type LayerKind = 'screen' | 'dialog' | 'sheet';

interface Layer {
  id: number;
  kind: LayerKind;
  content: ReactElement;
  finish: (result: unknown) => void;
  closed: AbortController;
  /** What has a say when the user wants to leave the layer. */
  holds: Set<Hold>;
}

/** Tells whether the layer may be left now; it may ask the user first. */
type Hold = () => boolean | Promise<boolean>;

/** Opens screens, dialogs and sheets; each promise gives the result when that one has closed. */
export interface Navigator {
  push<Result>(screen: ReactElement): Promise<Result | undefined>;
  showDialog<Result>(dialog: ReactElement): Promise<Result | undefined>;
  showSheet<Result>(sheet: ReactElement): Promise<Result | undefined>;
  /** Closes everything that lies over the first screen. */
  backToFirst(): void;
}

class LayerStack implements Navigator {
  private layers: readonly Layer[] = [];
  /** The layers as they are drawn. */
  private shown: readonly Layer[] = [];
  private nextId = 1;
  private readonly watchers = new Set<() => void>();
  readonly backButton = new BackButton((steps) => {
    for (const layer of this.layers.toReversed().slice(0, Math.max(0, steps))) {
      if (layer.holds.size > 0) {
        void this.leave(layer);
        break;
      }
      this.close(layer);
    }
    return this.layers.length;
  });

  push = <Result,>(content: ReactElement) => this.open<Result>('screen', content);
  showDialog = <Result,>(content: ReactElement) => this.open<Result>('dialog', content);
  showSheet = <Result,>(content: ReactElement) => this.open<Result>('sheet', content);
  backToFirst = () => this.closeFrom(0);

  close(layer: Layer, result?: unknown): void {
    const index = this.layers.indexOf(layer);
    if (index >= 0) this.closeFrom(index, result);
  }

  /** Closes a layer because the user wants to go, not because its work is done. */
  async leave(layer: Layer): Promise<void> {
    if (await isLetGo(layer)) this.close(layer);
  }

  watch = (watcher: () => void): (() => void) => {
    this.watchers.add(watcher);
    return () => this.watchers.delete(watcher);
  };

  current = (): readonly Layer[] => this.shown;

  private open<Result>(kind: LayerKind, content: ReactElement): Promise<Result | undefined> {
    return new Promise((resolve) => {
      const finish = resolve as (result: unknown) => void;
      const closed = new AbortController();
      this.replace([...this.layers, { id: this.nextId++, kind, content, finish, closed, holds: new Set() }]);
      this.show();
    });
  }

  /** Closes a layer with all that lies over it; only the layer itself has a result. */
  private closeFrom(index: number, result?: unknown): void {
    const closed = this.layers.slice(index);
    for (const layer of closed) layer.closed.abort();
    this.replace(this.layers.slice(0, index));
    // Who waits for a screen's result may open the next one at once: what lies below needn't wake up in between.
    if (closed.some(({ kind }) => kind === 'screen')) setTimeout(this.show);
    else this.show();
    closed.forEach((layer, position) => {
      layer.finish(position === 0 ? result : undefined);
    });
  }

  private replace(layers: readonly Layer[]): void {
    this.layers = layers;
    this.backButton.setLayers(layers.length);
  }

  private readonly show = (): void => {
    if (this.shown === this.layers) return;
    this.shown = this.layers;
    for (const watcher of this.watchers) watcher();
  };
}

async function isLetGo({ holds }: Layer): Promise<boolean> {
  // What an answer sets off, such as saving, holds nobody who has been let go.
  for (const mayLeave of [...holds]) {
    if (!(await mayLeave())) return false;
  }
  return true;
}

const StackContext = createContext<LayerStack | null>(null);
/** The layer that a component stands in; null on the first screen. */
const LayerContext = createContext<Layer | null>(null);
/** Closes the pane that a component stands in; null outside of one. */
const PaneContext = createContext<(() => void) | null>(null);

function useStack(): LayerStack {
  const stack = use(StackContext);
  if (!stack) throw new Error('no navigator around this screen');
  return stack;
}

export const useNavigator = (): Navigator => useStack();

/** Whether a screen, dialog or sheet lies over the first screen. */
export function useIsFirstCovered(): boolean {
  const stack = useStack();
  return useSyncExternalStore(stack.watch, () => stack.current().length > 0);
}

/** Tells the screens that come into view apart. A dialog or sheet leaves the one below it in view. */
export function useShownScreen(): object | null {
  const stack = useStack();
  return useSyncExternalStore(stack.watch, () => stack.current().findLast(({ kind }) => kind === 'screen') ?? null);
}

/** Closes the screen, dialog or sheet that the component stands in, with a result for who opened it. */
export function useClose<Result = void>(): (result?: Result) => void {
  const stack = useStack();
  const layer = use(LayerContext);
  const closePane = use(PaneContext);
  return useMemo(() => {
    if (closePane) return closePane;
    return (result?: Result) => (layer === null ? undefined : stack.close(layer, result));
  }, [stack, layer, closePane]);
}

/** What the way back in a title bar does; null where there is nothing to go back to: on the first screen, in a pane. */
export function useLeave(): (() => void) | null {
  const stack = useStack();
  const layer = use(LayerContext);
  const isPane = useIsPane();
  return layer === null || isPane ? null : () => void stack.leave(layer);
}

interface PaneProps {
  /** What stands in the pane has closed itself. */
  onClose: () => void;
  children: ReactNode;
}

/** Shows a screen as a part of the one around it, such as the detail beside a list. */
export const Pane = ({ onClose, children }: PaneProps) => <PaneContext value={onClose}>{children}</PaneContext>;

export const useIsPane = (): boolean => use(PaneContext) !== null;

const neverClosed = new AbortController().signal;

/**
 * Tells when what the component stands in has closed for good. An effect's clean-up can't: it also runs when another
 * screen covers the component. The first screen never closes.
 */
export const useClosed = (): AbortSignal => use(LayerContext)?.closed.signal ?? neverClosed;

/** While busy, neither the back button nor a tap outside closes what the component stands in. */
export const useStayOpen = (busy: boolean): void => useLeaveCheck(busy, () => false);

/** While needed, leaving what the component stands in waits for the answer. */
export function useLeaveCheck(needed: boolean, mayLeave: Hold): void {
  const holds = use(LayerContext)?.holds;
  const check = useEffectEvent(mayLeave);
  useEffect(() => {
    if (!needed || !holds) return;
    const hold = () => check();
    holds.add(hold);
    return () => void holds.delete(hold);
  }, [needed, holds]);
}

/** For who goes on to something else without leaving the screen: asks what leaving it would ask. */
export function useMayLeave(): () => Promise<boolean> {
  const layer = use(LayerContext);
  return useCallback(async () => layer === null || isLetGo(layer), [layer]);
}

/** Makes the navigator known to everything below it, the screens of `NavigatorView` included. */
export function NavigatorProvider({ children }: { children: ReactNode }) {
  const [stack] = useState(() => new LayerStack());
  useEffect(() => stack.backButton.listen(), [stack]);
  return <StackContext value={stack}>{children}</StackContext>;
}

interface NavigatorViewProps {
  first: ReactNode;
  /** Stands around every screen, dialog and sheet. */
  frame: ComponentType<{ children: ReactNode }>;
}

/**
 * Shows the first screen and what was opened over it. Covered screens keep what was typed into them, but their timers
 * and reads rest until they are seen again.
 */
export function NavigatorView({ first, frame: Frame }: NavigatorViewProps) {
  const stack = useStack();
  const layers = useSyncExternalStore(stack.watch, stack.current);
  const top = layers.findLastIndex((layer) => layer.kind === 'screen');

  return (
    <>
      <Activity mode={top === -1 ? 'visible' : 'hidden'}>
        <Frame>{first}</Frame>
      </Activity>
      {layers.map((layer, index) => (
        <LayerContext key={layer.id} value={layer}>
          <LayerSurface kind={layer.kind} visible={index >= top} onLeave={() => void stack.leave(layer)}>
            <Frame>{layer.content}</Frame>
          </LayerSurface>
        </LayerContext>
      ))}
      <TapShield view={layers} />
    </>
  );
}

interface LayerSurfaceProps {
  kind: LayerKind;
  visible: boolean;
  onLeave: () => void;
  children: ReactNode;
}

/** Dialogs and sheets are named by the `DialogTitle` in them, which a screen reader says as they open. */
function LayerSurface({ kind, visible, onLeave, children }: LayerSurfaceProps) {
  const hasTyped = useRef(false);
  if (kind === 'screen') return <Activity mode={visible ? 'visible' : 'hidden'}>{children}</Activity>;
  return (
    <Dialog
      open={visible}
      keepMounted
      fullWidth
      maxWidth="sm"
      onChange={() => {
        hasTyped.current = true;
      }}
      onClose={(_, reason) => {
        // A thumb beside a form that was filled in doesn't want to close it.
        if (reason !== 'backdropClick' || !hasTyped.current) onLeave();
      }}
      {...(kind === 'sheet' && atTheBottom)}
    >
      {children}
    </Dialog>
  );
}

const atTheBottom: Partial<DialogProps> = {
  slots: { transition: Slide },
  slotProps: {
    transition: { direction: 'up' } as SlideProps,
    container: { sx: { alignItems: 'flex-end' } },
    paper: { sx: { m: 0, width: '100%', maxWidth: 640, maxHeight: '92dvh', borderRadius: '16px 16px 0 0' } },
  },
};

/**
 * Lies for a moment over whatever has just come into view, or into the place of a button: a tap that arrives then was meant
 * for what stood there before. Keys, scanners and screen readers pass it by. It stands beside the dialogs: up to Chrome 128,
 * nothing within `#app` can lie over them.
 */
function TapShield({ view }: { view: unknown }) {
  const gonePlace = useGoneButton();
  return (
    <Portal>
      <Shield over={view} place={{ inset: 0 }} />
      <Shield over={gonePlace} place={gonePlace} />
    </Portal>
  );
}

function Shield({ over, place }: { over: unknown; place: CSSProperties | null }) {
  const [seen, setSeen] = useState<unknown>(null);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    // A slow phone is long busy before anybody sees what has come.
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => setSeen(over), doubleTap);
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [over]);
  return seen !== over && <Box aria-hidden style={place ?? {}} sx={{ position: 'fixed', zIndex: 'tooltip' }} />;
}

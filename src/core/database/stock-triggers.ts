/**
 * Keep the stock levels in step while rows pulled from the server are written, by the rule of `recordStockMovement`.
 * Stock moved on this device keeps its own level, so the triggers rest then. A movement may come before its variant, and
 * brings its cost along.
 */
export const stockTriggers = `
CREATE TRIGGER stock_levels_pulled AFTER INSERT ON stock_movements
WHEN COALESCE((SELECT value FROM sync_flags WHERE key='applying'),'0') = '1' BEGIN
  INSERT INTO stock_levels (variant_id, location_id, on_hand_milli, avg_cost, updated_at)
  VALUES (NEW.variant_id, NEW.location_id, NEW.qty_milli, NEW.unit_cost, NEW.at)
  ON CONFLICT(variant_id, location_id) DO UPDATE SET
    avg_cost = CASE
      WHEN NEW.qty_milli < 0 OR NEW.unit_cost = 0 OR NEW.type = 'OPNAME' THEN avg_cost
      WHEN avg_cost = 0 OR on_hand_milli <= 0 THEN NEW.unit_cost
      WHEN NEW.qty_milli = 0 THEN avg_cost
      ELSE CAST((on_hand_milli * avg_cost + NEW.qty_milli * NEW.unit_cost) * 1.0 / (on_hand_milli + NEW.qty_milli) + 0.5 AS INTEGER) END,
    on_hand_milli = on_hand_milli + NEW.qty_milli,
    updated_at = excluded.updated_at;
END;
CREATE TRIGGER vmat_stock_reset_ad AFTER DELETE ON stock_movements
WHEN COALESCE((SELECT value FROM sync_flags WHERE key='applying'),'0') = '1' AND NOT EXISTS (SELECT 1 FROM stock_movements) BEGIN DELETE FROM stock_levels; END;
`;
